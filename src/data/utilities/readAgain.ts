/*
 * Reads the given columns of a record anew by its primary key. `findAgain` gives undefined when
 * the record is gone, and `readAgain` turns that into an exception. If no proxy type is asked for
 * and the device is alone, it is tried first, and an ordinary read follows only when it has
 * nothing.
 */
import { ItemNotFoundException } from "#core/failures/exceptions";
import { text } from "#core/texts/texts";
import type { ProxyType } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { isDeviceAlone, type Purpose } from "#data/proxies/deviceOrServer";
import { dataUtils } from "./dataUtils";

interface Request {
  columns: readonly string[];
  cancellationId?: string | null | undefined;
  proxyType?: ProxyType | null | undefined;
}

/** Reads columns of a record that may be gone by now. */
export async function findAgain(record: BaseModel, request: Request): Promise<BaseModel | undefined> {
  const { modelName } = record;
  const { columns, cancellationId = null, proxyType = null } = request;
  const filters = record.self.createPrimaryColumnFilter(record.getPrimaryColumnValue());
  const read = async (purpose: Purpose) => {
    const query = { modelName, columns, filters, cancellationId, proxyType, purpose, isCancelable: true };
    const [found] = await dataUtils.load(query);
    return found as BaseModel | undefined;
  };
  const onDevice = !proxyType && isDeviceAlone() ? await read("offer") : undefined;
  // The device may have the record as it was long ago: what was read since counts more.
  for (const column of onDevice ? columns : []) {
    // Undefined means that the record holds no value for the column, so the device's stays. Null
    // is a value and replaces it.
    const value = record.get(column);
    if (value !== undefined) onDevice?.set(column, value);
  }
  return onDevice ?? read("read");
}

export async function readAgain(record: BaseModel, request: Request): Promise<BaseModel> {
  const found = await findAgain(record, request);
  if (!found) throw ItemNotFoundException.create({ message: text("Sys.Exception.RecordNotFoundException") });
  return found;
}
