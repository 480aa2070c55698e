/**
 * Describes as plain data what phones load, which sections they show and which records they fetch.
 * Two packages, `standard` and then `sales`, make up `manifest`, where the later one adds to the
 * earlier, changes it or takes from it under `Remove`; `workplaces` holds one further package by
 * code. The small builders at the top put together the filters of the imports, and as they run
 * while the module loads, each has to stand above its first use. Names beginning with "Quovane."
 * are texts here, not references, so a misspelt one isn't noticed by the compiler.
 */
const own = {
  property: "Owner",
  value: "Quovane.ValueMacros.CurrentUserContact",
  valueIsMacros: true,
};

/**
 * Wraps conditions in a group of which one has to hold. For accounts it gets four: the user looks
 * after it, nobody does, it is the user's own company, or an activity of the user's names it. An
 * account that fails the first three still comes to the phone through the last. For pictures,
 * `shownBy` contributes three conditions for contacts and three for accounts, so the group has
 * six. Conditions may be groups themselves, as the tests follow `subfilters` to any depth.
 */
const anyOf = (...subfilters: object[]) => ({
  type: "Quovane.FilterTypes.Group",
  logicalOperation: "Quovane.FilterLogicalOperations.Or",
  subfilters,
});

/** Nobody looks after these records. */
const free = { property: "Owner", value: null };
/**
 * Compares a column with the account of whoever is signed in. The column differs by model: an
 * account is the user's own company by its "Id", while a contact is a colleague by its "Account".
 * The result has to stay a flat object with `property` at the top, because others build on it by
 * spreading: `ofPresentContact` turns "Account" into "Contact.Account", and `shownBy` lays the
 * condition over one that asks for any contact or account. A further condition in `present`
 * therefore reaches communications, files and pictures, too, without being repeated there.
 */
const ourselves = (property: string) => ({
  property,
  value: "Quovane.ValueMacros.CurrentUserAccount",
  valueIsMacros: true,
});

/** Any of these conditions brings an account or a contact to the phone. */
const present = { Account: [own, free, ourselves("Id")], Contact: [own, free, ourselves("Account")] };

/** So does an activity of the user's with it, whoever looks after it. */
const inOwnActivity = (assocProperty: string) => ({
  ...{ operation: "Quovane.FilterOperations.Any", modelName: "Activity", assocProperty },
  ...own,
});

/** What belongs to a contact comes and goes with it. */
const ofPresentContact = anyOf(
  ...present.Contact.map((condition) => ({ ...condition, property: `Contact.${condition.property}` })),
);

/** A record on the phone shows this one. */
const shownBy = (modelName: keyof typeof present, assocProperty: string) =>
  present[modelName].map((condition) => ({
    ...{ operation: "Quovane.FilterOperations.Any", modelName, assocProperty },
    ...condition,
  }));

/** What many records name comes before them, and before all pictures. */
const early = (Name: string) => ({ Name, Position: 0 });

/**
 * Writes a column as an operand of the data service's filters: "Owner" becomes an object with
 * `expressionType` 0 and that path. It serves `ownQuery`, which says the same as `own` in another
 * notation. The import of deals carries both, `own` as `SyncFilter` and `ownQuery` as
 * `QueryFilter` and `RequiredDataFilter`, so whoever changes which deals a phone gets has to
 * change the two together. The latter two keys share one object.
 */
const column = (columnPath: string) => ({ expressionType: 0, columnPath });

/** What the data service takes for "Owner is the current user's contact". */
const ownQuery = {
  filterType: 6,
  rootSchemaName: "Deal",
  logicalOperation: 0,
  isEnabled: true,
  items: {
    Owner: {
      filterType: 1,
      comparisonType: 3,
      isEnabled: true,
      leftExpression: column("Owner"),
      rightExpression: { expressionType: 1, functionType: 1, macrosType: 2 },
    },
  },
};

/** Everything that the application needs, as it was delivered. */
const standard = {
  UseUTC: true,
  ApplicationRequiredModels: ["Activity"],
  DefaultModuleImageIdV2: "Section",
  PreferredFilterFuncType: "Quovane.FilterFunctions.SubStringOf",
  CustomSchemas: ["MobileIcons", "MobileOdometer", "MobileSettingsActions", "MobileColleagues"],
  SyncExtensions: ["MobileSyncExtensions"],
  Settings: { visitRadius: 500, offerValidity: { days: 30, reminder: true } },
  ModuleGroups: { main: { Position: 0 }, more: { Position: 1 } },
  Modules: {
    Activity: { Group: "main", Model: "Activity", Position: 0, Title: "ActivitySectionTitle", isStartPage: true },
    Contact: { Group: "main", Model: "Contact", Position: 1, Title: "ContactSectionTitle" },
    Account: { Group: "main", Model: "Account", Position: 2, Title: "AccountSectionTitle" },
    Product: { Group: "main", Model: "Product", Position: 3, Title: "ProductSectionTitle" },
    Visit: { Group: "more", Model: "Visit", Position: 0, Title: "VisitSectionTitle", Hidden: true },
    // Some companies open activities in two ways; here one page shows them in both.
    Schedule: { Group: "main", Model: "Activity", Position: 9, Title: "ScheduleSectionTitle", Hidden: true },
  },
  Models: {
    Contact: {
      RequiredModels: ["Account", "ContactCommunication", "CommunicationType", "ContactFile", "City", "Country"],
      ModelExtensions: ["MobileContactModelConfig", "MobileContactRules"],
      CacheConfig: { AssociatedModels: ["Activity"] },
    },
    // What the lists of details show has pages, too.
    ContactFile: { RequiredModels: ["Contact"] },
    Account: {
      RequiredModels: ["Contact", "AccountType", "Industry", "City", "Country", "Activity", "Deal"],
      ModelExtensions: ["MobileAccountModelConfig"],
      RequireLookupColumnsModels: true,
    },
    Activity: {
      RequiredModels: ["Contact", "Account", "Deal", "DealStage", "ActivityStatus", "ActivityCategory"],
      ModelExtensions: ["MobileActivityModelConfig"],
    },
    Product: { PagesExtensions: ["MobileProductSettings"], RequiredModels: ["DealProduct"], SearchOnlyData: true },
    Visit: { Preview: null, Autoclear: true, ModelExtensions: ["MobileVisitModelConfig"] },
    Order: {},
  },
  SyncOptions: {
    ImportPageSize: 1000,
    PagesInImportTransaction: 5,
    SysSettingsImportConfig: ["DefaultCountry"],
    SysLookupsImportConfig: ["ActivityStatus", "ActivityCategory", "CommunicationType", "AccountType"],
    ModelDataExportConfig: ["Activity", { Name: "Order", IgnoreSplitLogActions: true }],
    ModelDataImportConfig: [
      ...["ActivityStatus", "ActivityCategory", "CommunicationType", "AccountType", "Industry", "Country"].map(early),
      early("City"),
      // Rows that come by their owner change hands: phones compare all of them, not only those that were changed.
      {
        Name: "Account",
        Position: 1,
        SyncFilter: anyOf(...present.Account, inOwnActivity("Account")),
        IsAdministratedByRights: true,
      },
      {
        Name: "Contact",
        Position: 2,
        SyncFilter: anyOf(...present.Contact, inOwnActivity("Contact")),
        IsAdministratedByRights: true,
        SyncColumns: ["Name", "Account", "JobTitle", "MobilePhone", "Phone", "Email", "Photo", "Owner", "ModifiedBy"],
      },
      {
        Name: "ContactCommunication",
        Position: 3,
        SyncFilter: ofPresentContact,
        SyncByParentObjectWithRights: "Contact",
        IsAdministratedByRights: true,
      },
      {
        Name: "Activity",
        Position: 4,
        IsAdministratedByRights: true,
        // What is long past stays in the office, and so does what others do.
        SyncFilter: [
          "function (config) {",
          "  const since = new Date();",
          "  since.setMonth(since.getMonth() - 3);",
          "  const recent = { property: 'DueDate', compareType: Quovane.ComparisonTypes.GreaterOrEqual, value: since };",
          "  const own = { property: 'Owner', value: Quovane.ValueMacros.CurrentUserContact, valueIsMacros: true };",
          "  config.currentFilter.addFilter(recent);",
          "  config.currentFilter.addFilter(own);",
          "  config.success.call(config.scope, config.currentFilter);",
          "}",
        ],
      },
      "Product",
      "Order",
      { Name: "Visit", Ignore: true },
      {
        Name: "ContactFile",
        Position: 8,
        SyncFilter: ofPresentContact,
        IsAdministratedByRights: true,
        SyncColumns: ["Name", "Contact", { Name: "Data", ImportBinaryData: true }],
      },
      {
        Name: "SysImage",
        Position: 9,
        SyncFilter: anyOf(...shownBy("Contact", "Photo"), ...shownBy("Account", "Logo")),
        IsAdministratedByRights: true,
        SyncColumns: ["Name", { Name: "Data", ImportBinaryData: true, UseRecordIdAsFileName: true }],
      },
    ],
  },
  Features: {
    UseMobilePushNotifications: { CustomSchemas: ["MobileMessages"] },
    UseMobileDynamicLink: { CustomSchemas: ["MobileMessages"] },
    UseMobileCallerId: { CustomSchemas: ["MobileCallerNames"] },
    UseMobileFolders: { CustomSchemas: ["MobileFolders"] },
    UseMobileSummaries: { CustomSchemas: ["MobileSummaries"] },
  },
};

/** What the sales office has added, changed and thrown out. */
const sales = {
  CustomSchemas: ["MobileOverviewPage", "MobileSalesDashboard", "MobileDealCarousel", "MobileAccountMap"],
  Modules: {
    Deal: { Group: "main", Model: "Deal", Position: 3, Title: "DealSectionTitle", IconV2: { ImageId: "DealSection" } },
    Contact: { IconV2: { ImageId: "ContactSection" } },
    Account: { IconV2: { ImageId: "AccountSection" } },
    Activity: { IconV2: { ImageId: "ActivitySection" } },
    Product: { Position: 4, IconV2: { ImageId: "ProductSection" } },
  },
  Models: {
    Deal: {
      RequiredModels: ["Account", "Contact", "Activity", "DealStage", "DealProduct", "Product", "SalesTarget"],
      ModelExtensions: ["MobileDealModelConfig"],
      CacheConfig: {
        AssociatedModels: ["Activity", { Name: "DealProduct", ParentColumnName: "Deal", MasterColumnName: "Id" }],
      },
    },
    DealProduct: { RequiredModels: ["Deal", "Product"] },
    Activity: { ModelExtensions: ["MobileActivityRules"] },
  },
  SyncOptions: {
    SysLookupsImportConfig: ["DealStage"],
    ModelDataImportConfig: [
      early("DealStage"),
      {
        Name: "Deal",
        Position: 5,
        SyncFilter: own,
        QueryFilter: ownQuery,
        RequiredDataFilter: ownQuery,
        HistoricalColumns: ["ModifiedOn", "CreatedOn"],
        IsAdministratedByRights: true,
        ExpandLookups: ["Account", "Contact"],
      },
      {
        Name: "DealProduct",
        Position: 6,
        SyncFilter: { ...own, property: "Deal.Owner" },
        SyncByParentObjectWithRights: "Deal",
        IsAdministratedByRights: true,
        ExpandLookups: true,
      },
      { Name: "SalesTarget", Position: 7, SyncFilter: own, IsAdministratedByRights: true },
      { Name: "Contact", SyncColumns: ["BirthDate", "Notes", "Country", "City", "PostalCode", "Address", "Confirmed"] },
    ],
  },
  Remove: {
    Models: { Product: { SearchOnlyData: true } },
    SyncOptions: { ModelDataImportConfig: ["Order", { Name: "Contact", SyncColumns: ["ModifiedBy"] }] },
  },
  NoMergeProperties: ["Settings"],
  Settings: { visitRadius: 200 },
  Features: {
    ShowDealForecast: { Settings: { forecastMonths: 3 } },
    ShowVisits: { Modules: { Visit: { Hidden: false } } },
  },
};

/** What each workplace has in its own way. The sales office's own is the usual one. */
export const workplaces = {
  FieldService: {
    Modules: {
      Visit: { Group: "main", Position: 3, Hidden: false },
      Deal: { Hidden: true },
      Product: { Hidden: true },
    },
    Models: { Visit: { Preview: "MobileVisitPreviewPage" } },
    Remove: { CustomSchemas: ["MobileSalesDashboard", "MobileDealCarousel"] },
  },
};

/** The packages in the order in which they are laid over each other. */
export const manifest: readonly object[] = [standard, sales];
