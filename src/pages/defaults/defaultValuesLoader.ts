import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { findAgain } from "#data/utilities/readAgain";
import { type Answers, answer } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { type EvaluatedColumn, evaluateColumns, type Values } from "./evaluatedColumns";

/** What the configuration of a detail says of its new records. */
interface DetailDefaults {
  parentRecord: BaseModel;
  model: string;
  /** The parent's columns, and by place those of the new record that take their values. */
  sourceModelColumnNames?: readonly string[];
  destinationModelColumnNames?: readonly string[];
  evaluateModelColumnConfig?: readonly EvaluatedColumn[];
}

/** Finds the values with which a new record of a detail begins. What the parent record says comes first. */
@published("Quovane.DefaultValuesLoader")
export class DefaultValuesLoader extends Base {
  private detail!: DetailDefaults;

  override construct(config: Partial<DetailDefaults>): void {
    super.construct({});
    this.detail = config as DetailDefaults;
  }

  load(config: Answers<[defaultValues: Values]>): void {
    const { model, evaluateModelColumnConfig: evaluated = [], destinationModelColumnNames: taken = [] } = this.detail;
    const free = evaluated.filter(({ column }) => !taken.includes(column));
    answer(config, () => {
      const given = evaluateColumns(modelUtils.getClass(model) as BaseModelClass, free);
      const fromParent = this.getParentValues();
      const join = ([first, second]: [Values, Values]): [Values] => [{ ...first, ...second }];
      const isKnown = !(given instanceof Promise) && !(fromParent instanceof Promise);
      return isKnown ? join([given, fromParent]) : Promise.all([given, fromParent]).then(join);
    });
  }

  /** The parent's page may not have read all that is wanted of it. */
  private getParentValues(): Values | Promise<Values> {
    const { parentRecord, sourceModelColumnNames: sources = [], destinationModelColumnNames: names = [] } = this.detail;
    const valuesFrom = (read: BaseModel) =>
      Object.fromEntries(sources.map((column, place) => [names[place], parentRecord.get(column) || read.get(column)]));
    const missing = sources.filter((column) => !parentRecord.get(column));
    if (missing.length === 0) return valuesFrom(parentRecord);
    return findAgain(parentRecord, { columns: missing }).then((read) => valuesFrom(read ?? parentRecord));
  }
}
