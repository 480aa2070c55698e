import { Exception } from "#core/failures/exception";
import { logger } from "#core/log/logger";
import { type TextKey, text } from "#core/texts/texts";
import { LogSeverityLevel } from "#core/vocabulary/enums";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { deepCopy, isEmpty, isPlainObject } from "#toolkit/objects";
import { type Item, itemsIn, metadataUtils } from "./metadataUtils";
import { type Alias, indexOf, nameOf, type Operation, parentOf, requiredParameters } from "./operation";

/** Where an item stands in the tree. */
interface ItemInfo {
  item: Item;
  parent: Record<string, unknown>;
  /** None for the items of the root. */
  parentName?: string;
  propertyName: string;
}

/** The operations of a layer, by what they do. */
interface Groups {
  merges: Operation[];
  removes: Operation[];
  inserts: Operation[];
  moves: Operation[];
  /** Those that remove properties only. */
  cuts: Operation[];
  sets: Operation[];
}

type ErrorKey = TextKey & `Sys.Exception.MetadataApplier.${string}`;

const failure = (key: ErrorKey, ...args: unknown[]) => Exception.create({ message: text(key, ...args) });

function addTo(groups: Map<string, Operation[]>, key: string, operation: Operation): void {
  const group = groups.get(key);
  if (group) group.push(operation);
  else groups.set(key, [operation]);
}

/**
 * Makes one tree of settings out of layers of changes: what the server delivers, and what was changed since. Each layer sees
 * what those before it have left.
 */
@published("Quovane.util.MetadataApplier", { also: ["Quovane.MetadataApplier"] })
export class MetadataApplier extends Base {
  private root: { items: Item[] } = { items: [] };
  /** By the older name. */
  private aliases = new Map<string, Alias>();
  /** What was looked up in this layer. */
  private known = new Map<string, ItemInfo>();

  static applyDiff(diffs: readonly (readonly Operation[])[]): Item[] {
    const applier = MetadataApplier.create();
    for (const diff of diffs) applier.applyDiff(diff);
    return applier.getAppliedObject();
  }

  getAppliedObject(): Item[] {
    return deepCopy(this.root.items);
  }

  setAppliedObject(items: readonly Item[]): void {
    this.root = { items: deepCopy([...items]) };
  }

  /** An operation that can't be done ends its layer: what was done before it stays. */
  applyDiff(diff: readonly Operation[]): void {
    this.known.clear();
    try {
      this.applyOperations(this.getSplitOperations(deepCopy(diff)));
    } catch (error) {
      if (!(error instanceof Exception)) throw error;
      logger.logException(LogSeverityLevel.Error, error);
    }
  }

  /** Checks all operations before the first is applied. */
  getSplitOperations(operations: readonly Operation[]): Groups {
    for (const operation of operations) this.checkOperation(operation);
    const left = operations.filter((operation) => !this.isExcludeAliasOperation(operation));
    const of = (kind: string) => left.filter(({ operation }) => operation === kind);
    return {
      merges: of("merge"),
      removes: of("remove").filter(({ properties }) => !properties),
      inserts: of("insert"),
      moves: of("move"),
      cuts: of("remove").filter(({ properties }) => properties),
      sets: of("set"),
    };
  }

  checkOperation(operation: Operation): void {
    const { name } = operation;
    if (name && parentOf(operation) === name) throw failure("Sys.Exception.MetadataApplier.LoopDependency", name);
    this.checkRequiredParameters(operation);
  }

  checkRequiredParameters(operation: Operation): void {
    const required = requiredParameters.get(operation.operation) ?? [];
    const missing = (["operation", ...required] as const).find((parameter) => !operation[parameter]);
    if (missing) throw failure("Sys.Exception.MetadataApplier.RequiredParameterNotFound", missing);
  }

  isExcludeAliasOperation({ operation = "", name = "", properties }: Operation): boolean {
    const excluded = this.aliases.get(name)?.excludeOperations ?? [];
    return excluded.includes(operation) && !(operation === "remove" && properties);
  }

  applyOperations({ merges, removes, inserts, moves, cuts, sets }: Groups): void {
    this.applyOperationGroup(merges);
    const early = this.applyChangePositionOperationGroup(removes, inserts, moves);
    this.applyUnsuccessfulInsertOperationGroup(early);
    this.applyOperationGroup(cuts);
    this.applyOperationGroup(sets);
  }

  applyOperationGroup(operations: readonly Operation[]): void {
    for (const operation of operations) this[operation.operation as "merge" | "remove" | "set"](operation);
  }

  /** Takes items out, then puts new and moved ones in. Answers what was put in before its parent was there. */
  applyChangePositionOperationGroup(
    removes: readonly Operation[],
    inserts: readonly Operation[],
    moves: readonly Operation[],
  ): Operation[] {
    const removed = this.withPresentNames(removes);
    const moved = MetadataApplier.filterMoveOperation(this.withPresentNames(moves), removed);
    const movesByName = this.getObjectNameOperationsGroup(moved);
    const steps = [...removed, ...moved].map((operation) => this.convertMoveOperationToRemove(operation));
    const all = [...inserts];
    for (const step of this.getOperationsSequenceByPath(steps, true)) {
      for (const move of movesByName.get(step.name ?? "") ?? []) {
        const insert = this.convertMoveOperationToInsert(move);
        if (insert) all.push(insert);
      }
      this.remove(step);
    }
    return this.getOperationsSequenceByPath(all).filter((operation) => !this.insert(operation));
  }

  /** The operations whose items are there, under the names that these have now. */
  private withPresentNames(operations: readonly Operation[]): Operation[] {
    return operations.flatMap((operation) => {
      const name = this.findItemInfo(operation.name)?.item.name;
      return name ? [{ ...operation, name }] : [];
    });
  }

  /** What is removed in the same layer isn't moved. */
  static filterMoveOperation(moves: readonly Operation[], removes: readonly Operation[]): Operation[] {
    return moves.filter(({ name }) => !removes.some((remove) => remove.name === name));
  }

  getObjectNameOperationsGroup(operations: readonly Operation[]): Map<string, Operation[]> {
    const groups = new Map<string, Operation[]>();
    for (const operation of operations) addTo(groups, nameOf(operation) ?? "", operation);
    return groups;
  }

  convertMoveOperationToRemove({ name }: Operation): Operation {
    const { parentName, propertyName } = this.findItemInfo(name) ?? {};
    return { operation: "remove", name, parentName, propertyName };
  }

  /** An item that went with its parent isn't there any more. */
  convertMoveOperationToInsert(move: Operation): Operation | undefined {
    const info = this.findItemInfo(move.name);
    if (!info) return undefined;
    const { name: _, ...values } = deepCopy(info.item);
    return { ...move, operation: "insert", values: move.values ?? values };
  }

  /** Items whose parent came later are moved there from the root. */
  applyUnsuccessfulInsertOperationGroup(inserts: readonly Operation[]): void {
    const moves = inserts
      .filter((operation) => this.findItemInfo(parentOf(operation)))
      .map((operation) => ({ ...operation, operation: "move", name: nameOf(operation) }));
    if (moves.length > 0) this.applyChangePositionOperationGroup([], [], moves);
  }

  /** What holds others comes before what it holds, or after it; the items of one list come in the order of their places. */
  getOperationsSequenceByPath(operations: readonly Operation[], isInnerFirst = false): Operation[] {
    const sign = isInnerFirst ? -1 : 1;
    return [...this.getOperationPathGroupsInfo(operations)]
      .sort(([a], [b]) => sign * (a.length - b.length))
      .flatMap(([, group]) => group.sort((a, b) => indexOf(a) - indexOf(b)));
  }

  getOperationPathGroupsInfo(operations: readonly Operation[]): Map<string, Operation[]> {
    const hierarchy = this.getOperationHierarchy(operations);
    const groups = new Map<string, Operation[]>();
    for (const operation of operations) this.addOperationItemPathInfo(groups, operation, hierarchy);
    return groups;
  }

  getOperationHierarchy(operations: readonly Operation[]): Map<string, Operation> {
    return new Map(operations.map((operation) => [nameOf(operation) ?? "", operation]));
  }

  addOperationItemPathInfo(
    groups: Map<string, Operation[]>,
    operation: Operation,
    hierarchy: ReadonlyMap<string, Operation>,
  ): void {
    addTo(groups, this.getOperationItemPath(operation, hierarchy), operation);
  }

  /** Where the item stands, as far as the operations tell: "settings=columnSets==primary=items==". */
  getOperationItemPath(operation: Operation, hierarchy: ReadonlyMap<string, Operation>): string {
    const passed = new Set<Operation>();
    let path = "";
    let at = hierarchy.get(nameOf(operation) ?? "");
    while (at && !passed.has(at)) {
      passed.add(at);
      const parentName = parentOf(at) || "_";
      path = `${parentName}=${at.propertyName || "_"}==${path}`;
      at = hierarchy.get(parentName);
    }
    return path;
  }

  findItemInfo(name: string | undefined): ItemInfo | undefined {
    return name ? (this.known.get(name) ?? this.findItemInfoInAppliedObject(name)) : undefined;
  }

  /** Notes the items on the way up, too, which are asked for next. */
  findItemInfoInAppliedObject(name: string): ItemInfo | undefined {
    const names = [name, this.aliases.get(name)?.name];
    let found: ItemInfo | undefined;
    metadataUtils.iterateItems(this.root, ({ item, parent, propertyName, childIterationResult }) => {
      if (!metadataUtils.isItemConfig(item) || (childIterationResult && !names.includes(item.name))) return true;
      const info = { item, parent, parentName: parent.name as string | undefined, propertyName };
      this.known.set(item.name, info);
      found ??= info;
      return false;
    });
    return found;
  }

  /** Answers whether the item's parent was there; without it, the item stands at the root. */
  insert(operation: Operation): boolean {
    this.warnOfOlderName(operation);
    if (!operation.name) logger.warn(text("Sys.MetadataApplier.PropertyInParameterObsolete", "values", "name"));
    return this.place(operation);
  }

  private warnOfOlderName({ nameTo }: Operation): void {
    if (nameTo) logger.warn(text("Sys.MetadataApplier.ParameterNameObsolete", "nameTo", "parentName"));
  }

  private place(operation: Operation): boolean {
    const { name, values = {}, propertyName = "", index, alias } = operation;
    const parentName = parentOf(operation);
    const parent = this.findItemInfo(parentName)?.item;
    const item = values as Item;
    if (name) item.name = name;
    if (alias) this.saveAlias(item.name, alias);
    const target = parent ? parent[propertyName] : this.root.items;
    if (Array.isArray(target)) target.splice(isEmpty(index) ? target.length : (index as number), 0, item);
    else if (parent && isPlainObject(target)) parent[propertyName] = item;
    else throw failure("Sys.Exception.MetadataApplier.NotContainerItemInsertException", parentName);
    return !parentName || parent !== undefined;
  }

  saveAlias(newName: string, { name, ...excluded }: Alias): void {
    this.aliases.set(name, { ...excluded, name: newName });
  }

  /** Puts a new item in the place of one, or adds it. */
  set(operation: Operation): void {
    this.warnOfOlderName(operation);
    const present = this.findItemInfo(operation.name);
    const { index, propertyName } = this.remove({ name: operation.name }) ?? operation;
    // A property that held nothing else is there for the new item.
    if (present && present.parentName === parentOf(operation)) present.parent[present.propertyName] ??= present.item;
    this.place({ ...operation, index, propertyName });
  }

  merge({ name = "", values = {} }: Operation): void {
    const item = this.findItemInfo(name)?.item;
    if (!item) return;
    const holding = Object.keys(item).find((key) => Object.hasOwn(values, key) && itemsIn(item[key]).length > 0);
    if (holding) throw failure("Sys.Exception.MetadataApplier.ItemWithItemsPropertyMergeException", name, holding);
    Object.assign(item, this.excludeAliasProperties(name, values));
  }

  excludeAliasProperties(name: string, values: Readonly<Record<string, unknown>>): Record<string, unknown> {
    const excluded = this.aliases.get(name)?.excludeProperties ?? [];
    return Object.fromEntries(Object.entries(values).filter(([key]) => !excluded.includes(key)));
  }

  /** Answers the item that it has taken out, and where that stood. */
  remove({ name, properties }: Operation): (Omit<ItemInfo, "parent"> & { index: number }) | undefined {
    const info = this.findItemInfo(name);
    if (!info) return undefined;
    const { parent, ...place } = info;
    const { item, propertyName } = place;
    if (properties) {
      for (const property of properties) delete item[property];
      return undefined;
    }
    const siblings = parent[propertyName];
    const index = Array.isArray(siblings) ? siblings.indexOf(item) : 0;
    if (siblings === item) delete parent[propertyName];
    else if (Array.isArray(siblings) && index >= 0) siblings.splice(index, 1);
    this.known.delete(item.name);
    metadataUtils.iterateItems(item, ({ item: below }) => void this.known.delete(String((below as Item | null)?.name)));
    return { ...place, index };
  }
}
