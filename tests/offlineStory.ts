// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
type Client = any;

/**
 * One entry of the story. The steps run in order on one device, so each may count on what the
 * earlier ones stored, and a changed step can alter what later ones expect.
 */
interface Step {
  /**
   * Also the message shown when the answer differs from the expected one.
   */
  name: string;
  /** Runs in the client's script context: it uses nothing but its argument and answers plain data. */
  use: (client: Client) => Promise<unknown>;
  /**
   * Compared with the answer after a round trip through JSON, so it has to be plain data: a date,
   * for example, would arrive as a string.
   */
  expected: unknown;
}

const column = (name: string, type: string, more: object = {}) => ({ name, type, ...more });
/**
 * A column that refers to the Id of another model. With cascade set, as for an activity's contact,
 * rows are meant to go when the record they refer to is erased.
 */
const lookup = (name: string, referenceSchemaName: string, cascade = false) =>
  column(name, "lookup", { referenceSchemaName, referenceColumnName: "Id", cascade });

/**
 * Puts five common columns before the model's own. Their order matters, because it comes back in
 * the change log's column names for activities: Id, CreatedBy, CreatedOn, ModifiedBy, ModifiedOn,
 * then Title and so on.
 */
const model = (name: string, display: string, ...columns: object[]) => ({
  name,
  primaryColumnName: "Id",
  primaryDisplayColumnName: display,
  columns: [
    column("Id", "guid"),
    lookup("CreatedBy", "Contact"),
    column("CreatedOn", "datetime"),
    lookup("ModifiedBy", "Contact"),
    column("ModifiedOn", "datetime"),
    ...columns,
  ],
});

/** Models as the server describes them in the files of a revision. */
export const descriptions = [
  model("Account", "Name", column("Name", "string")),
  model(
    "Contact",
    "Name",
    column("Name", "string"),
    lookup("Account", "Account"),
    column("BirthDate", "date"),
    column("Rating", "decimal"),
  ),
  model("Activity", "Title", column("Title", "string"), lookup("Contact", "Contact", true), column("Amount", "number")),
];

/** The first start on a device: folders, system tables, a downloaded revision and its tables. */
export async function install(client: Client, models: typeof descriptions): Promise<void> {
  // Turns the client's calls that take success and failure callbacks into promises, so that each
  // step of the installation ends before the next begins.
  const ask = <T = unknown>(start: (answers: object) => void) =>
    new Promise<T>((success, failure) => start({ success, failure }));
  await ask((answers) => client.ApplicationInfo.initialize(answers));
  await ask((answers) => client.ApplicationStructureInitializer.initialize(answers));
  const folders = client.AppDirectoryStructure.getAppStructurePathConfigForRevision(1);
  // The folders have to be there before the files below are written into them.
  for (const name of [folders.root, folders.metadata])
    await ask((answers) => client.Directory.create({ name, ...answers }));
  const write = async (name: string, content: object) =>
    (await client.File.create({ name })).write({ text: JSON.stringify(content) });
  // The revision consists of a list of model names and one file for each model, named after it.
  // Both are written before the revision is created from them.
  await write(`${folders.root}/appmetadata`, { models: models.map(({ name }) => name) });
  for (const description of models) await write(`${folders.metadata}/${description.name}`, description);
  const revision = await ask((answers) =>
    client.Metadata.MetadataManagerFactory.createFromRevision({ revision: 1, ...answers }),
  );
  // The tables are made from the revision as the client reads it, not from the descriptions
  // directly, so the files just written are put to use as well.
  const sqls = client.Metadata.MetadataToSqlGenerator.generate(revision);
  await ask((answers) => client.DBExecutor.executeSql({ sqls, ...answers }));
}

/** The model classes, as every start declares them. */
export async function declare(client: Client, models: typeof descriptions): Promise<void> {
  // Classes live only in a script context, whereas tables stay on the device. That is why each
  // start needs this again, but the installation runs once.
  for (const { name, primaryColumnName, primaryDisplayColumnName, columns } of models) {
    client.define(name, {
      extend: "Quovane.model.BaseModel",
      also: `Quovane.model.${name}`,
      statics: {
        ColumnConfigs: new client.KeyedCollection(),
        PrimaryColumnName: primaryColumnName,
        PrimaryDisplayColumnName: primaryDisplayColumnName,
      },
      options: { idProperty: primaryColumnName, fields: columns.map((column) => (column as { name: string }).name) },
      // Fills the class's own column collection before the fields are initialized. The contact's
      // Account column, for example, gets the lookup type and the model name "Account"; a plain
      // column such as Name has no model name.
      defined(cls: Client) {
        for (const { name, type, referenceSchemaName } of columns as Client[]) {
          cls.ColumnConfigs.add(name, { columnType: client.ColumnTypes[type], modelName: referenceSchemaName });
        }
        cls.initFields();
      },
    });
  }
  // The association needs both classes, so it is added after the loop. Its name is also the method
  // by which the steps reach a contact's details, as in `contact.Activities()`.
  const { Contact, Activity } = client.model;
  const keys = { ownerModel: Contact, associatedModel: Activity, primaryKey: "Id", foreignKey: "Contact" };
  Contact.getAssociations().add(new client.model.Association({ ...keys, name: "Activities" }));
  client.CurrentUserInfo.contactId = "me";
}

/** What an offline user does, one step after the other. Between some of them the application starts anew. */
export const story: readonly (Step | "restart")[] = [
  {
    name: "records are created with lookups and details",
    use: async ({ model, QueryConfig }) => {
      const save = (record: Client, config: object) =>
        new Promise((success, failure) => record.save({ queryConfig: new QueryConfig(config), success, failure }));
      const acme = new model.Account({ Id: "acme", Name: "Acme" });
      // Acme is stored before the contacts that refer to it, and is therefore the first entry in
      // the change log.
      await save(acme, { modelName: "Account", columns: ["Name"] });
      // The index spreads the values that later steps search for. Ann, Cem and Éva, at 0, 2 and 4,
      // belong to Acme. Birth dates run from 1 January 1990 for Ann to 1 May 1994 for Éva, and
      // ratings from 0.5 to 4.5.
      for (const [index, name] of ["Ann", "bob", "Cem", "Dora", "Éva"].entries()) {
        const contact = new model.Contact({
          Id: name.toLowerCase(),
          Name: name,
          Account: index % 2 === 0 ? acme : null,
          BirthDate: new Date(1990 + index, index, 1),
          Rating: index + 0.5,
        });
        // Only Ann and bob get an activity, with amounts on either side of the 100 that a later
        // filter asks for.
        if (name === "Ann") contact.Activities().add({ Title: "Call", Contact: "ann", Amount: 150 });
        if (name === "bob") contact.Activities().add({ Title: "Mail", Contact: "bob", Amount: 50 });
        const config = {
          modelName: "Contact",
          columns: ["Name", "Account", "BirthDate", "Rating"],
          attachAssociations: true,
        };
        const queryConfig = new QueryConfig(config);
        // The details are saved with the contact, by a query config of their own under the
        // association's name.
        queryConfig.associationsConfig.add("Activities", new QueryConfig({ modelName: "Activity" }));
        await new Promise((success, failure) => contact.save({ queryConfig, success, failure }));
        contact.commitWithAssociations();
      }
      return "saved";
    },
    expected: "saved",
  },
  "restart",
  {
    name: "lists are read page by page with their lookups",
    use: async ({ store, QueryConfig }) => {
      // Five contacts at two a page make three pages, the last with a single row. The newest birth
      // date comes first, so Éva and Dora open the list and Ann ends it.
      const list = new store.BaseStore({ model: "Contact", pageSize: 2 });
      const pages = [];
      for (const page of [1, 2, 3]) {
        const queryConfig = new QueryConfig({
          modelName: "Contact",
          columns: ["Name", "Account"],
          orderByColumns: [{ column: "BirthDate", orderType: "desc" }],
        });
        await new Promise((callback) => list.loadPage(page, { queryConfig, callback }));
        const rows = list
          .getRange()
          .map((record: Client) => [record.get("Name"), record.get("Account")?.getPrimaryDisplayColumnValue() ?? null]);
        // The total isn't the number of contacts from the start: it is 3 after the first page, one
        // more than the rows reached, and 5 from the second page on.
        pages.push([rows, list.getTotalCount()]);
      }
      return pages;
    },
    expected: [
      [
        [
          ["Éva", "Acme"],
          ["Dora", null],
        ],
        3,
      ],
      [
        [
          ["Cem", "Acme"],
          ["bob", null],
        ],
        5,
      ],
      [[["Ann", "Acme"]], 5],
    ],
  },
  {
    name: "filters of every kind find what they say",
    use: async ({ DataUtils, Filter }) => {
      // The common part of the two filters that look at a contact's activities: one wants an
      // amount above 100, which only Ann's 150 meets; the other wants contacts without any
      // activity.
      const any = { operation: 1, modelName: "Activity", assocProperty: "Contact" };
      const functions = "Quovane.FilterFunctions";
      // Each filter finds some contacts but not all, so one that was ignored would show. Text
      // matches whatever its case: "O" finds bob and Dora, and the id "ANN" finds Ann. Months
      // count from 1 in the filter but from 0 in a JavaScript date, so 2 finds bob, born on 1
      // February. The group wants Cem or a rating not up to 4, which adds Éva with 4.5.
      const filters: Record<string, object> = {
        equal: { property: "Name", value: "Ann" },
        less: { property: "Rating", value: 2, compareType: "lt" },
        empty: { property: "Account", value: null },
        path: { property: "Account.Name", value: "Acme" },
        date: { property: "BirthDate", value: new Date(1992, 2, 1), compareType: "ge" },
        month: { property: "BirthDate", funcType: `${functions}.Month`, value: 2 },
        contains: { property: "Name", funcType: `${functions}.SubStringOf`, value: "O" },
        starts: { property: "Name", funcType: `${functions}.StartsWith`, value: "B" },
        ends: { property: "Name", funcType: `${functions}.EndsWith`, value: "n" },
        list: { property: "Id", funcType: `${functions}.In`, funcArgs: ["ANN", "cem"] },
        details: { ...any, property: "Amount", value: 100, compareType: "gt" },
        noDetails: { ...any, isNot: true },
        group: {
          type: "Quovane.FilterTypes.Group",
          logicalOperation: "Quovane.FilterLogicalOperations.Or",
          subfilters: [
            { property: "Name", value: "Cem" },
            { type: 1, isNot: true, subfilters: [{ property: "Rating", value: 4, compareType: "le" }] },
          ],
        },
      };
      const found: Record<string, string> = {};
      for (const [name, filter] of Object.entries(filters)) {
        // Ordered by rating, which rises in the order of creation, so that the joined names come
        // out the same each time.
        const config = { modelName: "Contact", columns: ["Name"], orderByColumns: ["Rating"] };
        const records = await DataUtils.load({ ...config, filters: new Filter(filter) });
        found[name] = records.map((record: Client) => record.get("Name")).join(" ");
      }
      return found;
    },
    expected: {
      equal: "Ann",
      less: "Ann bob",
      empty: "bob Dora",
      path: "Ann Cem Éva",
      date: "Cem Dora Éva",
      month: "bob",
      contains: "bob Dora",
      starts: "bob",
      ends: "Ann",
      list: "Ann Cem",
      details: "Ann",
      noDetails: "Cem Dora Éva",
      group: "Cem Éva",
    },
  },
  {
    name: "a record is changed with its details, unless a handler of its model forbids it",
    use: async ({ model, QueryConfig, ModelEventManager }) => {
      const configOf = () => {
        const queryConfig = new QueryConfig({ modelName: "Contact", attachAssociations: true });
        queryConfig.associationsConfig.add("Activities", new QueryConfig({ modelName: "Activity" }));
        return queryConfig;
      };
      const load = () =>
        new Promise<Client>((success, failure) =>
          model.Contact.load("ann", { queryConfig: configOf(), success, failure }),
        );
      // Answers the exception's message instead of rejecting, so that a refused save can be listed
      // among the outcomes.
      const save = (record: Client) =>
        new Promise((success, failure) =>
          record.save({ queryConfig: configOf(), success: () => success("saved"), failure }),
        ).catch((exception) => exception.getMessage());
      const contact = await load();
      contact.set("Name", "Anna");
      const [call] = contact.Activities().getRange();
      // Together with the new name this makes one save that updates the contact, deletes a detail
      // and creates another.
      contact.Activities().remove(call);
      contact.Activities().add({ Title: "Visit", Contact: "ann" });

      // The handler answers with a failure, which has to stop the save before anything is written.
      ModelEventManager.addHandler("Contact", "Updating", "test", (next: Client) =>
        next.failure(new Error("Not today")),
      );
      const outcomes = [await save(contact)];
      ModelEventManager.removeHandler("Contact", "Updating", "test");
      // The arguments are evaluated from left to right: the stored name is read first and is still
      // "Ann", then the same record is saved again. It still carries its changes, so the second
      // save writes them without their being set anew.
      outcomes.push((await load()).get("Name"), await save(contact));
      const saved = await load();
      return [
        ...outcomes,
        saved.get("Name"),
        saved
          .Activities()
          .getRange()
          .map((detail: Client) => detail.get("Title")),
      ];
    },
    expected: ["Not today", "Ann", "saved", "Anna", ["Visit"]],
  },
  {
    name: "a record that the server sends anew keeps its details",
    use: async ({ model, QueryConfig, Sql, DataUtils }) => {
      // In SQLite, REPLACE removes the row in conflict before it inserts the new one. With a
      // cascading lookup that could take bob's activity along, so the step checks that "Mail" is
      // still there.
      const config = { modelName: "Contact", columns: ["Id", "Name"], insertConflictResolutionStrategy: "REPLACE" };
      const record = new model.Contact({ Id: "bob", Name: "bob" });
      const sql = Sql.InsertBuilder.build({ model: model.Contact, queryConfig: new QueryConfig(config), record });
      // Runs the statement directly instead of saving the record, and the change log expected at
      // the end has no entry for it.
      await new Promise((success, failure) => Sql.DBExecutor.executeSql({ sqls: [sql], success, failure }));
      const left = await DataUtils.load({ modelName: "Activity", columns: ["Title"], orderByColumns: ["Title"] });
      return left.map((record: Client) => record.get("Title"));
    },
    expected: ["Mail", "Visit"],
  },
  {
    name: "an erased record takes its details with it",
    use: async ({ model, DataUtils }) => {
      const contact = await new Promise<Client>((success) => model.Contact.load("bob", { success }));
      // Only the contact is erased here; its activity "Mail" has to go by the cascade of the
      // lookup. Ann's "Visit" stays.
      await new Promise((success, failure) => contact.erase({ success, failure }));
      const left = await DataUtils.load({ modelName: "Activity", columns: ["Title"] });
      return left.map((record: Client) => record.get("Title"));
    },
    expected: ["Visit"],
  },
  "restart",
  {
    name: "the change log tells the server what was done",
    use: async ({ DataUtils }) => {
      const columns = ["ModelName", "RecordPrimaryDisplayValue", "Action", "ColumnNames"];
      // The log also shows what was not recorded: the refused save left no entry, and bob's
      // deletion is listed without one for the activity that went with him.
      const rows = await DataUtils.load({ modelName: "SysMobileLog", columns });
      // Shortens the system columns only where they stand in exactly this order, as in the entries
      // for new accounts and contacts. Those of activities begin with CreatedBy after the Id and
      // stay in full.
      const short = (names: string) => names.replace("Id,ModifiedBy,ModifiedOn,CreatedBy,CreatedOn", "…");
      // A deletion has no column names; the empty text in their place leaves the space at the end
      // of its expected line.
      return rows.map((row: Client) => columns.map((name) => short(row.get(name) ?? "")).join(" "));
    },
    expected: [
      "Account Acme create Name,…",
      "Contact Ann create Name,Account,BirthDate,Rating,…",
      "Activity Call create Id,CreatedBy,CreatedOn,ModifiedBy,ModifiedOn,Title,Contact,Amount",
      "Contact bob create Name,Account,BirthDate,Rating,…",
      "Activity Mail create Id,CreatedBy,CreatedOn,ModifiedBy,ModifiedOn,Title,Contact,Amount",
      "Contact Cem create Name,Account,BirthDate,Rating,…",
      "Contact Dora create Name,Account,BirthDate,Rating,…",
      "Contact Éva create Name,Account,BirthDate,Rating,…",
      "Contact Anna update Name,ModifiedBy,ModifiedOn",
      "Activity Visit create Id,CreatedBy,CreatedOn,ModifiedBy,ModifiedOn,Title,Contact",
      "Activity Call delete ",
      "Contact bob delete ",
    ],
  },
];
