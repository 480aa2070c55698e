import { logger } from "#core/log/logger";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { ProxyType, PushNotificationService } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { builtInModels } from "#data/models/systemModels";
import { QueryConfig } from "#data/queries/queryConfig";
import { dataUtils } from "#data/utilities/dataUtils";
import { systemData } from "#database/local/systemData";
import { pushNotification } from "#device/facades/pushNotification";
import { type Answers, answer, isSilence, promised, run } from "#toolkit/answer";

const model = builtInModels.PushNotificationToken;
const modelName = model.getName();
const { Firebase: Service } = PushNotificationService;
const proxyType = ProxyType.Online;
/** The device keeps here for whom the server knows its token. */
const userDataKey = "PushNotificationTokenUser";

interface TokenConfig {
  token: string;
  /** The user to whom it belongs; none stands for any. */
  sysAdminUnitId?: string | null;
}

/** The rows by which the server knows the token. */
function readTokens({ token, sysAdminUnitId }: TokenConfig): Promise<BaseModel[]> {
  const values = { Service, Token: token, ...(sysAdminUnitId && { SysAdminUnit: sysAdminUnitId }) };
  const conditions = Object.entries(values).map(([property, value]) => ({ property, value }));
  const columns = ["Token", "SysAdminUnit"];
  const settings = { proxyType, isCancelable: false, suppressRequestEvents: true };
  return dataUtils.load({ modelName, columns, filters: Filter.group(conditions), ...settings });
}

function save(record: BaseModel, columns: string[]): Promise<unknown> {
  record.setProxyType(proxyType);
  const queryConfig = QueryConfig.create({ modelName, columns, autoSetProxy: false });
  return promised((answers) => record.save({ queryConfig, isCancelable: false, ...answers }));
}

/** Work that nobody waits for: what fails is in the log. */
async function logFailure(work: Promise<unknown>): Promise<void> {
  await work.catch((error) => {
    if (!isSilence(error)) logger.error(error);
  });
}

/** One registration follows the other: the push service may tell the same token twice at once. */
let registered = Promise.resolve();

async function add({ token, sysAdminUnitId }: TokenConfig): Promise<void> {
  const record = model.create({ Token: token, SysAdminUnit: sysAdminUnitId, Service }) as BaseModel;
  await save(record, ["Token", "SysAdminUnit", "Service"]);
  await keep(token, sysAdminUnitId);
}

/** Notes that the server knows the token as that of a user. */
async function keep(token: string, userId: unknown): Promise<void> {
  await systemData.setValue(userDataKey, userId);
  await systemData.setValue(pushToken.TokenDataKey, token);
}

/** Gives the rows to a user; those that are the user's already stay as they are. */
async function move(rows: readonly BaseModel[], sysAdminUnitId: unknown): Promise<void> {
  const foreign = rows.filter((row) => row.getLookupPrimaryColumnValue("SysAdminUnit") !== sysAdminUnitId);
  await Promise.all(
    foreign.map((row) => {
      row.set("SysAdminUnit", sysAdminUnitId);
      return save(row, ["SysAdminUnit"]);
    }),
  );
}

async function register(token: string): Promise<void> {
  const { userId } = currentUserInfo;
  const isKept = (await systemData.getValue(pushToken.TokenDataKey)) === token;
  if (isKept && (await systemData.getValue(userDataKey)) === userId) return;
  const rows = await readTokens({ token });
  if (rows.length === 0) return add({ token, sysAdminUnitId: userId });
  await move(rows, userId);
  await keep(token, userId);
}

/** Tells the server by which token its notifications reach the user on this device. Scripts find all this on the model. */
export const pushToken = {
  /** Under this key the device keeps the token that the server knows. */
  TokenDataKey: "PushNotificationToken",

  /** Answers no rows, too, where they can't be read. */
  findToken(config: TokenConfig & { callback: (rows: BaseModel[]) => void; scope?: unknown }): void {
    const found = (rows: BaseModel[]) => run(config.callback, config.scope, [rows]);
    readTokens(config).then(found, () => found([]));
  },

  addToken: (config: TokenConfig): void => void logFailure(add(config)),

  updateTokenSysAdminUnit: (rows: readonly BaseModel[], sysAdminUnitId: unknown): void =>
    void logFailure(move(rows, sysAdminUnitId)),

  saveToken(token?: string | null): void {
    if (token) registered = registered.then(() => logFailure(register(token)));
    else logger.warn("Device registration error in push notification service. Device token is empty.");
  },

  /** Before the user signs out: from then on the device hears of nothing that is meant for the user. */
  eraseToken(config: Answers): void {
    answer(config, async () => {
      await registered;
      // This page may not have heard of the token by which the server reaches the device.
      const known = [pushNotification.getToken(), await systemData.getValue(pushToken.TokenDataKey)];
      const tokens = [...new Set(known)].filter((token) => typeof token === "string" && token !== "") as string[];
      if (tokens.length === 0) return [];
      const queryConfig = () => QueryConfig.create({ modelName, autoSetProxy: false });
      const erase = (row: BaseModel) => {
        row.setProxyType(proxyType);
        return promised((answers) => row.erase({ queryConfig: queryConfig(), isCancelable: false, ...answers }));
      };
      const { userId: sysAdminUnitId } = currentUserInfo;
      const rows = (await Promise.all(tokens.map((token) => readTokens({ token, sysAdminUnitId })))).flat();
      // Whoever doesn't sign out after all is registered anew. A full phone can't note that, and may be wiped all the same.
      await logFailure(systemData.setValue(pushToken.TokenDataKey, ""));
      await Promise.all(rows.map(erase));
      return [];
    });
  },
};

Object.assign(model, pushToken);
