import { run } from "../answer";
import { published } from "../classes/publish";
import type { HasManyAssociation } from "./association";
import { Associations } from "./associations";
import { Operation, type OperationAction, type OperationConfig } from "./operation";
import { createProxy, type DataProxy } from "./proxy";
import type { Store } from "./store";
import { ValueRecord } from "./valueRecord";
import { copyValues, type Values } from "./values";

export type ModelClass = typeof RecordModel;

// biome-ignore lint/suspicious/noExplicitAny: derived models answer with what suits them
type RecordCallback = (...results: any[]) => void;

/** How a caller wants its answer: each callback gets the record, if there is one, and the operation. */
export interface RecordAnswers extends OperationConfig {
  success?: RecordCallback | null;
  failure?: RecordCallback | null;
  callback?: RecordCallback | null;
  /** Runs when the request of a write has been sent, before its answer. */
  afterRequest?: RecordCallback | null;
  scope?: unknown;
}

/** A record of a model, with its details and a proxy that reads and writes it. */
@published("Quovane.RecordModel", { ownStatics: { associations: () => Associations.create(), ownProxy: () => null } })
export class RecordModel extends ValueRecord {
  /** The model's has-many associations, in order. */
  declare static associations: Associations;
  /** The proxy, or its type name, set on this very class. */
  declare static ownProxy: DataProxy | string | null;

  declare private associationStores: Map<string, Store> | null;
  declare protected proxyObject: DataProxy | null;

  override get self(): ModelClass {
    return this.constructor as ModelClass;
  }

  static getAssociations(): Associations {
    return this.associations;
  }

  get associations(): Associations {
    return this.self.getAssociations();
  }

  /** The store of an association's detail records; scripts also reach it as `record[name]()`. */
  getAssociationStore(name: string): Store {
    this.associationStores ??= new Map();
    let store = this.associationStores.get(name);
    if (!store) {
      store = this.getAssociation(name).createStore(this);
      this.associationStores.set(name, store);
    }
    return store;
  }

  private getAssociation(name: string): HasManyAssociation {
    const association = this.associations.get(name);
    if (!association) throw new TypeError(`The model "${this.modelName}" has no association "${name}"`);
    return association;
  }

  /** The association stores that somebody has used so far; the others are empty. */
  protected usedAssociationStores(): Store[] {
    return [...(this.associationStores?.values() ?? [])];
  }

  /** The values of all detail records, by association. */
  getAssociatedData(): Record<string, Values[]> {
    const data: Record<string, Values[]> = {};
    for (const [name, store] of this.associationStores ?? [])
      data[name] = store.getRange().map((record) => record.data);
    return data;
  }

  /** A new record with the same values. */
  clone(): this {
    const copy = this.self.create({ [this.getIdProperty()]: this.getId() }) as this;
    copy.data = copyValues(this.data);
    return copy;
  }

  /** Sets the proxy, or the type name of one to be made. */
  setProxy(proxy: DataProxy | string | null): void {
    this.proxyObject = typeof proxy === "string" ? createProxy(proxy, this.self) : proxy;
  }

  getProxy(): DataProxy | null {
    return this.proxyObject ?? this.self.getProxy();
  }

  static setProxy(proxy: DataProxy | string | null): void {
    this.ownProxy = proxy;
  }

  static getProxy(): DataProxy | null {
    if (typeof this.ownProxy === "string") this.ownProxy = createProxy(this.ownProxy, this);
    return this.ownProxy;
  }

  protected static createOperation(config: OperationConfig): Operation {
    return Operation.create(config);
  }

  /** Reads one record through the class's proxy. */
  static load(id: unknown, config?: RecordAnswers | null, scope?: unknown): void {
    const given = id === null || id === undefined ? {} : { [this.getIdProperty()]: id };
    const params = { ...given, ...config?.params };
    const target = scope ?? config?.scope;
    const operation = this.createOperation({ ...config, scope: target, action: "read", model: this, params });
    this.getProxy()?.read(operation, () => {
      answerRecord(operation, operation.successful ? operation.records[0] : undefined, config ?? {}, target);
    });
  }

  save(config?: RecordAnswers | null, scope?: unknown): void {
    this.write(this.phantom ? "create" : "update", config ?? {}, scope);
  }

  erase(config?: RecordAnswers | null, scope?: unknown): void {
    this.write("destroy", config ?? {}, scope);
  }

  private write(action: Exclude<OperationAction, "read">, config: RecordAnswers, given: unknown): void {
    const scope = given ?? config.scope;
    const operation = this.self.createOperation({ ...config, scope, action, model: this.self, records: [this] });
    const proxy = this.getProxy();
    if (proxy && config.afterRequest) {
      const listener = (sent: Operation) => {
        if (sent !== operation) return;
        proxy.un("afterrequest", listener);
        run(config.afterRequest, scope, [operation]);
      };
      proxy.on("afterrequest", listener);
    }
    proxy?.[action](operation, () => answerRecord(operation, this, config, scope));
  }
}

Object.assign(RecordModel.prototype, { associationStores: null, proxyObject: null });

function answerRecord(operation: Operation, record: RecordModel | undefined, config: RecordAnswers, scope: unknown) {
  run(operation.successful ? config.success : config.failure, scope, [record, operation]);
  run(config.callback, scope, [record, operation]);
}
