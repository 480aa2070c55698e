/*
 * Builds a small demo company in memory and lets the client read and write it through a proxy of
 * its own. The first call of companyRecord defines the models, runs their modules, directs the
 * choice of proxy to CompanyProxy and makes the records; later calls clone what is there. Reads
 * and writes go through tables, while records holds the originals until resetCompany makes new
 * ones. The set-up has to come before the records, which need its classes, small tables and
 * associations.
 */
import { applyTexts } from "../../src/core/texts/texts";
import { type ColumnType, ColumnTypes } from "../../src/core/vocabulary/enums";
import { detailsOf } from "../../src/data/models/associatedRecords";
import type { BaseModel, BaseModelClass } from "../../src/data/models/baseModel";
import { defineModel } from "../../src/data/models/modelFactory";
import { modelUtils } from "../../src/data/models/modelUtils";
import type { DataOperation } from "../../src/data/proxies/dataOperation";
import { proxyChoice } from "../../src/data/proxies/proxyChoice";
import { applicationConfig } from "../../src/structure/applicationConfig";
import { lookupCache } from "../../src/structure/loading/lookupCache";
import { structureLoader } from "../../src/structure/loading/structureLoader";
import { published } from "../../src/toolkit/classes/publish";
import { root } from "../../src/toolkit/classes/registry";
import { environment } from "../../src/toolkit/environment";
import { HasManyAssociation } from "../../src/toolkit/records/association";
import { RecordsWrite } from "../../src/toolkit/records/changes";
import type { OperationCallback } from "../../src/toolkit/records/proxy";
import { Store } from "../../src/toolkit/records/store";
import { configuration } from "../server/company/configuration";
import { activityCategory, activityStatus, communicationType, dealStage } from "../server/company/ids";
import { models } from "../server/company/models";
import { Models } from "../server/store/models";
import { MemoryProxy } from "./memoryProxy";

/** The small tables that the client holds in memory. */
const simple: Record<string, Record<string, string>> = {
  CommunicationType: {
    [communicationType.mobilePhone]: "Mobile phone",
    [communicationType.email]: "Email",
    [communicationType.url]: "Website",
  },
  DealStage: { [dealStage.proposal]: "Proposal", [dealStage.won]: "Won" },
  ActivityStatus: { [activityStatus.planned]: "Planned", [activityStatus.done]: "Done" },
  ActivityCategory: { [activityCategory.meeting]: "Meeting", [activityCategory.call]: "Call" },
};

/** What is there to be looked up, by model. */
const tables: Record<string, BaseModel[]> = {};

/** Stands in for the database. Who reads a record gets a copy of its own. */
@published("Quovane.GalleryProxy", { type: "gallery" })
export class CompanyProxy extends MemoryProxy {
  /** What was written, as tests look at it; each write may be answered later, or refused. */
  static writes: { action: string; record: BaseModel; columns: string[] }[] = [];
  /**
   * By default a write is answered at once. A replacement can keep finish and call it later, or
   * call it with an error to refuse the write.
   */
  static answer: (finish: (error?: Error) => void) => void = (finish) => finish();

  override read(operation: DataOperation, callback?: OperationCallback | null, scope?: unknown): void {
    // A model without a table reads as an empty list, and so does an operation without a model.
    this.records = (tables[operation.model?.getName() ?? ""] ?? []).map((record) => record.clone());
    super.read(operation, callback, scope);
  }

  override create(operation: DataOperation, callback?: OperationCallback | null, scope?: unknown): void {
    this.write(operation, callback, scope);
  }

  override update(operation: DataOperation, callback?: OperationCallback | null, scope?: unknown): void {
    this.write(operation, callback, scope);
  }

  /**
   * Serves create and update alike, and handles the first record of the operation along with its
   * details.
   */
  private write(operation: DataOperation, callback?: OperationCallback | null, scope?: unknown): void {
    const [record] = operation.records as [BaseModel];
    const { writes, answer } = this.self as typeof CompanyProxy;
    // Taken before the answer, which may come much later, when the record may have changed again.
    const columns = Object.keys(record.modified);
    const sent = new RecordsWrite();
    // The record and its details share one RecordsWrite, so setting its state once in the answer
    // tells the outcome for all of them.
    for (const one of [record, ...detailsOf(record)]) one.beginWrite(sent);
    answer((error) => {
      sent.state = error ? "failed" : "arrived";
      if (error) operation.setError(error);
      else {
        writes.push({ action: operation.action, record, columns });
        // Leaving out the record with the same id lets one path both add and replace. A replaced
        // record moves to the end: writing the first of two contacts turns their order round.
        const others = (tables[record.modelName] ?? []).filter((other) => other.getId() !== record.getId());
        tables[record.modelName] = [...others, record.clone()];
        operation.setSuccessful();
      }
      // Called after a refusal too; the operation then carries the error.
      callback?.call(scope, operation);
    });
    // With the default answer the callback has run by now; with a delayed one this event comes
    // first.
    this.fire("afterrequest", operation);
  }
}

/**
 * Empty until the first companyRecord, and so also the sign whether setUp has run. A second set-up
 * would add the cache entries and associations again.
 */
let records: Record<"Contact" | "Deal" | "Activity", BaseModel> | undefined;

/** A record of the demo company, whose modules have run as they do when the application starts. */
export function companyRecord(modelName: "Contact" | "Deal" | "Activity"): BaseModel {
  if (!records) {
    setUp();
    records = makeRecords();
  }
  return records[modelName].clone();
}

/** Takes back what was written. */
export function resetCompany(): void {
  // Before the first use there is nothing to take back. The models and modules stay as they are;
  // only the records are made anew.
  if (records) records = makeRecords();
  // Emptied in place, so whoever holds the array sees it empty too.
  CompanyProxy.writes.length = 0;
}

const classOf = (name: string) => modelUtils.getClass(name) as BaseModelClass;

function setUp(): void {
  for (const { name, columns, caption, primaryDisplayColumnName } of new Models(models)) {
    // Turns the server's description of a column into the client's: the type by its name, the
    // caption in English, and Id never marked as required.
    const described = columns.map((column) => ({
      name: column.name,
      columnType: ColumnTypes[column.type] as ColumnType,
      modelName: column.referenceSchemaName ?? null,
      isRequired: Boolean(column.isRequired) && column.name !== "Id",
      caption: column.caption?.["en-GB"] ?? null,
    }));
    defineModel({ name, primaryDisplayColumnName, caption: caption["en-GB"], columns: described });
  }
  applyTexts(Object.fromEntries(Object.entries(configuration.titles).map(([key, texts]) => [key, texts["en-GB"]])));
  for (const [name, text] of Object.entries(configuration.modules)) {
    // Lets through names that end in Icons, and the configuration and rules of the three models
    // that companyRecord offers: DealRules runs, AccountRules doesn't.
    if (!/(Icons|(Contact|Deal|Activity)(ModelConfig|Rules))$/.test(name)) continue;
    // A module's error comes back as a result, so it has to be thrown here to stop the set-up.
    const thrown = environment.runScript(text);
    if (thrown) throw thrown.error;
  }
  root.SysLookup = Object.keys(simple);
  for (const [name, rows] of Object.entries(simple)) {
    const model = classOf(name);
    const data = Object.entries(rows).map(([Id, Name]) => ({ Id, Name, IsFinal: /Won|Done/.test(Name) }));
    // The store hangs on the model's class, where makeRecords finds its rows by id.
    model.Store = Store.create({ model, data });
  }
  for (const name of ["Contact", "Account", "Deal"]) {
    Object.assign(applicationConfig.getModelConfig(name), { Preview: `${name}Preview`, Edit: `${name}Edit` });
  }
  // Whichever way the client asks for a proxy, it gets the type under which CompanyProxy is
  // published.
  const getProxyName = () => "gallery";
  Object.assign(proxyChoice(), { getProxyName, getProxyByType: getProxyName, getOfflineProxy: getProxyName });
  // Their modules have run.
  structureLoader.modelsCache.push(...models.map(({ name }) => name));
  lookupCache.cache.push(...Object.keys(simple));
  for (const { modelName, columnSets } of applicationConfig.models.getRange()) {
    // Column sets without a detail model or without both keys describe no relation and are passed
    // over. The others become associations, whose stores makeRecords asks for by name, such as
    // Communications and Products.
    for (const { modelName: detail, name, primaryKey, foreignKey } of columnSets.getCollection().getRange()) {
      if (!detail || !primaryKey || !foreignKey) continue;
      const association = { ownerModel: modelName, associatedModel: detail, primaryKey, foreignKey, name };
      classOf(modelName).getAssociations().add(HasManyAssociation.create(association));
    }
  }
}

function makeRecords() {
  // Starts again with each set of records, and they are made in a fixed order, so the same record
  // has the same id after a reset.
  let count = 0;
  const make = (model: string, values: Record<string, unknown>) => {
    // Cutting from the end keeps the id at 36 characters: 7 gives 00000007 as its first part, and
    // 12 gives 00000012, with one zero dropped. The commit makes the first values count as stored,
    // not as changes.
    const record = classOf(model).create({ Id: `0000000${++count}-0000-4000-8000-000000000000`.slice(-36), ...values });
    record.commit();
    return record as BaseModel;
  };
  const row = (model: string, id: string) => classOf(model).Store?.getById(id);
  const germany = make("Country", { Name: "Germany" });
  const norway = make("Country", { Name: "Norway" });
  const karlsruhe = make("City", { Name: "Karlsruhe", Country: germany });
  const bergen = make("City", { Name: "Bergen", Country: norway });
  const account = make("Account", { Name: "Nordwind Logistics" });
  const owner = make("Contact", { Name: "Tomasz Zieliński" });
  const contact = make("Contact", {
    Name: "Andrea Lindqvist",
    JobTitle: "Head of purchasing",
    Account: account,
    Owner: owner,
    MobilePhone: "+49 721 55512",
    Phone: "+49 721 55500",
    Email: "andrea@lindqvist.example",
    BirthDate: new Date(1984, 4, 17),
    Address: "Kaiserstraße 14",
    PostalCode: "76133",
    City: karlsruhe,
    Country: germany,
    Confirmed: true,
    Notes: "Prefers to be called in the morning.\nOrders twice a year.",
  });
  contact.getAssociationStore("Communications").setData([
    {
      Id: "c1",
      CommunicationType: row("CommunicationType", communicationType.email),
      Number: "office@lindqvist.example",
    },
    { Id: "c2", CommunicationType: row("CommunicationType", communicationType.url), Number: "lindqvist.example" },
  ]);
  const deal = make("Deal", {
    Name: "Pallets for the new warehouse",
    Account: account,
    Contact: contact,
    Stage: row("DealStage", dealStage.proposal),
    Amount: 12_480.5,
    Probability: 60,
    CloseDate: new Date(2027, 2, 31),
    Owner: owner,
  });
  const product = (Name: string) => make("Product", { Name });
  // The amounts agree with the deal: 400 × 28.95 is 11,580, 2 × 450.25 is 900.50, and together
  // they make its 12,480.50.
  deal.getAssociationStore("Products").setData([
    { Id: "p1", Product: product("Euro pallet"), Quantity: 400, Price: 28.95, Amount: 11_580 },
    { Id: "p2", Product: product("Pallet truck"), Quantity: 2, Price: 450.25, Amount: 900.5 },
  ]);
  const activity = make("Activity", {
    Title: "Show the new pallets",
    StartDate: new Date(2027, 0, 12, 10, 30),
    DueDate: new Date(2027, 0, 12, 11, 30),
    Category: row("ActivityCategory", activityCategory.meeting),
    Status: row("ActivityStatus", activityStatus.planned),
    Location: "Kaiserstraße 14, Karlsruhe",
    Account: account,
    Contact: contact,
    Owner: owner,
  });
  // These are the same objects that records holds, which is why reads hand out clones. Activity
  // isn't listed, so a read of activities finds none until one has been written.
  Object.assign(tables, {
    Country: [germany, norway],
    City: [karlsruhe, bergen],
    Account: [account],
    Contact: [owner, contact],
    Deal: [deal],
  });
  return { Contact: contact, Deal: deal, Activity: activity };
}
