/*
 * Reads a record anew by the value of its primary column. findAgain may ask the device first and
 * yields undefined if nothing is found; readAgain builds on it and throws instead.
 */
import { ItemNotFoundException } from "#core/failures/exceptions";
import { text } from "#core/texts/texts";
import { ProxyType } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { isDeviceAsked } from "#data/services/modelCache";
import { dataUtils } from "#data/utilities/dataUtils";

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
  const read = async (proxyType: ProxyType | null) => {
    const [found] = await dataUtils.load({
      modelName,
      columns,
      filters,
      cancellationId,
      proxyType,
      isCancelable: true,
    });
    return found as BaseModel | undefined;
  };
  // The device is tried first only if the caller named no proxy. If it has no such record, the
  // last line reads again with a null proxy type.
  const onDevice = !proxyType && isDeviceAsked() ? await read(ProxyType.Offline) : undefined;
  // The device may have the record as it was long ago: what was read since counts more.
  for (const column of onDevice ? columns : []) {
    // A null in the given record replaces the device's value too. Only undefined, for a column
    // without a value there, leaves what the device had.
    const value = record.get(column);
    if (value !== undefined) onDevice?.set(column, value);
  }
  return onDevice ?? read(proxyType);
}

export async function readAgain(record: BaseModel, request: Request): Promise<BaseModel> {
  const found = await findAgain(record, request);
  if (!found) throw ItemNotFoundException.create({ message: text("Sys.Exception.RecordNotFoundException") });
  return found;
}
