import type { Exception } from "#core/failures/exception";
import { logger } from "#core/log/logger";
import { platform } from "#core/platform/platform";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { systemInfo } from "#core/user/systemInfo";
import { genGuid } from "#core/values/guid";
import { applicationUtils } from "#data/application/applicationUtils";
import { systemModels } from "#data/models/systemModels";
import { QueryConfig } from "#data/queries/queryConfig";
import { type Answers, run } from "#toolkit/answer";
import { Base, further } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { classNameOf } from "#toolkit/classes/registry";
import { environment } from "#toolkit/environment";
import { dbExecutor } from "../executor";
import { InsertBuilder } from "../sql/insertBuilder";

export interface SysLogConfig {
  /** A text, or several that become one. Nothing secret belongs into it. */
  message: string | readonly string[];
  /** Who writes; else the class of `scope`. */
  component?: string | null;
  /** Milliseconds. */
  duration?: number | null;
  callback?: (() => void) | null;
  scope?: unknown;
}

/** A synchronization writes thousands of statements at once: to write all of them down would take longer than they do. */
const longestList = 500;

const columns = ["Id", "CreatedBy", "CreatedOn", "Message", "Component", "Duration"];

/** The usage statistics: what was done, by what, and how long it took. They stay on the device until the user sends them. */
@published("Quovane.SysLogManager")
export class SysLogManager extends Base {
  /** True while a synchronization runs within the page. */
  static disableLog = false;

  static isEnabled(): boolean {
    if (!platform.isWebKit && currentUserInfo.isDevMode) return true;
    return !this.disableLog && applicationUtils.isCollectingUsageStatisticsEnabled();
  }

  static write(config: SysLogConfig): void {
    if (this.isEnabled()) this.create(further({ ...config })).write(config);
    else run(config.callback, config.scope, []);
  }

  static clear(config: Pick<Answers, "callback" | "scope"> = {}): void {
    this.create(further({ ...config })).clear(config);
  }

  static getTechInfo(config: object): void {
    systemInfo.getTechData(config);
  }

  write({ message, component, duration, callback, scope }: SysLogConfig): void {
    const model = systemModels.SysLog;
    const record = model.create({
      Id: genGuid(),
      CreatedBy: currentUserInfo.contactId,
      CreatedOn: new Date(environment.now()),
      Message: Array.isArray(message) ? joinTexts(message) : message,
      Component: component || (scope ? classNameOf(scope as object) : ""),
      Duration: duration || 0,
    });
    const queryConfig = QueryConfig.create({ modelName: model.getName(), columns });
    const done = () => run(callback, scope, []);
    dbExecutor.executeSql({
      sqls: [InsertBuilder.build({ model, queryConfig, record })],
      isCancelable: false,
      disableLog: true,
      success: done,
      failure: (exception: Exception) => {
        logger.error(exception);
        done();
      },
      cancelled: done,
    });
  }

  clear({ callback, scope }: Pick<Answers, "callback" | "scope">): void {
    const queryConfig = QueryConfig.create({ modelName: systemModels.SysLog.getName() });
    const done = () => run(callback, scope, []);
    systemModels.SysLog.erase({ queryConfig, isCancelable: false, success: done, failure: done, cancelled: done });
  }
}

/** Of a long list the first texts, and how many more there were. */
function joinTexts(texts: readonly string[]): string {
  const more = texts.length - longestList;
  return more > 0 ? `${texts.slice(0, longestList).join(";")}; and ${more} more` : texts.join(";");
}
