import type { Exception } from "#core/failures/exception";
import { logger } from "#core/log/logger";
import { startup } from "#core/startup/startup";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { hold } from "#data/models/holds";
import type { BusinessRule } from "#structure/pageSettings";
import { answer, run } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { Evented } from "#toolkit/events";
import { Delay } from "#toolkit/timers";
import type { BaseRule } from "./baseRule";
import { type BusinessRuleEvent, BusinessRuleEvents } from "./vocabulary";

/** Asks for the rules of some records. */
export interface RulesRequest {
  /** The manager takes them off the list, one after the other. */
  records: BaseModel[];
  event: BusinessRuleEvent;
  columnName?: string | null;
  success?: ((allRulesAreValid: boolean) => void) | null;
  /** Runs in place of `success` where a rule failed or was cancelled, and where the manager was stopped. */
  cancelled?: (() => void) | null;
  scope?: unknown;
}

export interface StopRequest {
  callback?: (() => void) | null;
  scope?: unknown;
}

/** A rule that has to run for the current record. */
interface Task {
  readonly rule: BaseRule;
  readonly columnName: string | null;
  readonly event: BusinessRuleEvent;
}

/** How a rule may set a column: `record.set(column, value, options)`. */
export interface ChangeOptions {
  /** The change doesn't make this rule run again. */
  stopSubsequentInvocationsOfThisRule?: boolean;
}

type State =
  /** No request is under way. */
  | "idle"
  /** The next rule, record or request can have its turn. */
  | "ready"
  /** A rule runs. */
  | "running"
  /** It has reported. */
  | "reported"
  | "stopping";

/** Seconds until a rule that doesn't report is told of. */
const patience = 5;
/** So many runs for one record can only be rules that undo each other's changes. */
const mostRuns = 1000;

/**
 * Runs rules one at a time: request by request, record by record, in the order of the model's list. What a rule changes by
 * `record.set(column, value, options)` has the rules of that column run as well, before the request is answered.
 */
@published("Quovane.BusinessRulesManager")
export class BusinessRulesManager extends Evented {
  /** By the names of the models. */
  readonly rules: Record<string, readonly BaseRule[]> = Object.create(null);
  rulesExecuted = 0;
  applicableRules: Task[] = [];
  executionConfig: RulesRequest | null = null;
  allRulesAreValid = true;
  currentRecord: BaseModel | null = null;
  currentRule: BaseRule | null = null;
  queue: RulesRequest[] = [];

  /** How many rules the current record needs, as far as is known. */
  get rulesToExecute(): number {
    return this.applicableRules.length;
  }

  /** Whether a stop waits for the rule that runs. */
  get stopExecuting(): boolean {
    return this.stops.length > 0;
  }

  /** Who waits for that. */
  get destroyCallbackConfig(): StopRequest | null {
    return this.stops[0] ?? null;
  }

  private state: State = "idle";
  private isProceeding = false;
  /** What the report of the rule that ran leads to. */
  private handleReport: () => void = () => {};
  private stops: StopRequest[] = [];
  private readonly served = new WeakSet<BaseModel>();
  private readonly watchdog = new Delay(() => this.warnOfSilence());

  /** Takes a model's rules in the order in which they run, as its configuration gives them. */
  add(model: BaseModelClass, rules: readonly (BaseRule | BusinessRule)[]): void {
    this.rules[model.getName()] = rules as readonly BaseRule[];
  }

  executeRules(request: RulesRequest): void {
    this.queue.push(request);
    this.proceed();
  }

  /** Ends all work, at once or when the rule that runs has reported. */
  stopExecutingRules(request: StopRequest): void {
    this.stops.push(request);
    if (this.state === "idle" || this.state === "ready") this.stop();
  }

  /** Goes on until a rule has to be waited for. Whatever is asked or reported meanwhile waits for its turn. */
  private proceed(): void {
    if (this.isProceeding) return;
    this.isProceeding = true;
    try {
      while (this.step());
    } finally {
      this.isProceeding = false;
    }
  }

  private step(): boolean {
    switch (this.state) {
      case "idle":
        return this.startRequest();
      case "ready":
        this.startNext();
        return true;
      case "reported":
        this.state = "ready";
        this.rulesExecuted++;
        if (this.stops.length > 0) this.stop();
        else this.handleReport();
        return true;
      default:
        return false;
    }
  }

  private startRequest(): boolean {
    this.executionConfig = this.queue.shift() ?? null;
    if (!this.executionConfig) return false;
    this.allRulesAreValid = true;
    this.state = "ready";
    return true;
  }

  private startNext(): void {
    const task = this.applicableRules[this.rulesExecuted];
    const request = this.executionConfig as RulesRequest;
    if (task) {
      this.startRule(task, this.currentRecord as BaseModel);
      return;
    }
    this.leaveRecord();
    const record = request.records.shift();
    if (record) {
      this.currentRecord = record;
      this.served.add(record);
      this.applicableRules = this.findRules(record, request.event, request.columnName);
      record.on("columnchanged", this.onColumnChanged, this);
    } else {
      this.endRequest();
      run(request.success, request.scope, [this.allRulesAreValid]);
    }
  }

  private leaveRecord(): void {
    this.currentRecord?.un("columnchanged", this.onColumnChanged, this);
    this.currentRecord = null;
    this.applicableRules = [];
    this.rulesExecuted = 0;
  }

  private endRequest(): void {
    this.leaveRecord();
    this.executionConfig = null;
    this.state = "idle";
  }

  private findRules(
    record: BaseModel,
    event: BusinessRuleEvent,
    columnName: string | null = null,
    except?: BaseRule | null,
  ): Task[] {
    const isAsked = (rule: BaseRule) =>
      rule !== except && rule.events.includes(event) && (!columnName || rule.hasTriggerForColumn(columnName));
    return (this.rules[record.modelName] ?? []).filter(isAsked).map((rule) => ({ rule, columnName, event }));
  }

  private startRule({ rule, columnName, event }: Task, record: BaseModel): void {
    this.currentRule = rule;
    this.state = "running";
    let isRunning = true;
    let release = () => {};
    const report = (handle: () => void) => {
      if (!isRunning) return;
      isRunning = false;
      release();
      this.watchdog.cancel();
      this.handleReport = handle;
      this.state = "reported";
      this.proceed();
    };
    if (!this.tell("beforeruleexecute", record, rule)) {
      report(() => {});
      return;
    }
    if (startup.isDevMode()) this.watchdog.start(patience * 1000);
    const success = (result?: unknown) =>
      report(() => {
        if (result === false) this.allRulesAreValid = false;
        this.tell("ruleexecuted", record, rule, result ?? true);
      });
    const cancelled = () => report(() => this.dropRequest());
    const failure = (exception: Exception) =>
      report(() => {
        this.dropRequest();
        this.tell("failure", record, rule, exception);
      });
    const answers = { success, failure, cancelled, scope: this };
    // A rule that throws has failed, too, unless it has reported already.
    const thrown = (error: Exception) => (isRunning ? failure(error) : environment.reportUncaught(error));
    answer({ failure: thrown, cancelled }, () => rule.execute(record, columnName, {}, answers, event) as []);
    if (!isRunning) return;
    // Whoever waits behind it would else be held up by the same rule next.
    release = hold([record], () => {
      const waiting = this.queue.splice(0);
      cancelled();
      for (const request of waiting) run(request.cancelled, request.scope, []);
    });
  }

  /** Raises an event. A listener that throws has its error told, and the rules go on. */
  private tell(event: string, ...args: unknown[]): boolean {
    let isAllowed = true;
    const raise = () => {
      isAllowed = this.fire(event, ...args);
    };
    run(raise, null, []);
    return isAllowed;
  }

  private dropRequest(): void {
    const request = this.executionConfig;
    this.endRequest();
    run(request?.cancelled, request?.scope, []);
  }

  private onColumnChanged(
    record: BaseModel,
    column: string,
    oldValue: unknown,
    newValue: unknown,
    options?: ChangeOptions,
  ): void {
    const except = options?.stopSubsequentInvocationsOfThisRule ? this.currentRule : null;
    const tasks = this.findRules(record, BusinessRuleEvents.ValueChanged, column, except);
    if (this.applicableRules.length + tasks.length <= mostRuns) this.applicableRules.push(...tasks);
    else logger.warn(`The business rules of ${record.modelName} change "${column}" over and over`);
    this.tell("columnvaluechanged", record, column, oldValue, newValue);
  }

  private stop(): void {
    this.state = "stopping";
    for (let stop = this.stops.shift(); stop; stop = this.stops.shift()) run(stop.callback, stop.scope, []);
    for (const rule of Object.values(this.rules).flat()) {
      // Another page may have run the rule since, whose fields it leaves alone.
      if (!rule.record || this.served.has(rule.record)) run(rule.destroy, rule, []);
    }
    const dropped = [this.executionConfig, ...this.queue];
    this.queue = [];
    this.endRequest();
    for (const request of dropped) run(request?.cancelled, request?.scope, []);
  }

  private warnOfSilence(): void {
    const [name, seconds] = [this.currentRule?.name, patience];
    logger.warn(
      `Business rule '${name}' has been executing more than ${seconds} sec. Check if callback function has been called.`,
    );
  }

  override destroy(): void {
    this.watchdog.cancel();
    super.destroy();
  }
}
