// Products: pages as the designer has stored them, and what the sales office has changed since.

Quovane.sdk.GridPageMetadataApplier.applyMetadata(
  [
    {
      operation: "insert",
      name: "settings",
      values: { entitySchemaName: "Product", items: [], subtitleItems: [], groupItems: [] },
    },
    {
      operation: "insert",
      name: "Name",
      parentName: "settings",
      propertyName: "items",
      values: { row: 0, columnName: "Name" },
    },
    {
      operation: "insert",
      name: "Code",
      parentName: "settings",
      propertyName: "subtitleItems",
      values: { row: 0, columnName: "Code" },
    },
    {
      operation: "insert",
      name: "Unit",
      parentName: "settings",
      propertyName: "subtitleItems",
      values: { row: 1, columnName: "Unit" },
    },
    {
      operation: "insert",
      name: "Price",
      parentName: "settings",
      propertyName: "groupItems",
      values: { row: 0, columnName: "Price" },
    },
  ],
  [
    { operation: "merge", name: "Code", values: { columnName: "Category" } },
    { operation: "remove", name: "Unit" },
    {
      operation: "insert",
      name: "InStock",
      parentName: "settings",
      propertyName: "groupItems",
      values: { row: 1, columnName: "InStock" },
    },
  ],
);

// The second list changes the result of the first, and entries are matched by name. Name, Code,
// Price and Description end up in the primary set, while Unit moves to index 0 of the stock set,
// ahead of InStock and IsAvailable. The stock set is inserted before anything that names it as
// parent, and this order has to stay. The detail lists the DealProduct records whose Product is
// the Id of the product on the page; its title is the one that the DealProduct list has too.
Quovane.sdk.RecordPageMetadataApplier.applyMetadata(
  [
    { operation: "insert", name: "settings", values: { entitySchemaName: "Product", columnSets: [], details: [] } },
    {
      operation: "insert",
      name: "primaryColumnSet",
      parentName: "settings",
      propertyName: "columnSets",
      values: { position: 0, items: [] },
    },
    {
      operation: "insert",
      name: "Name",
      parentName: "primaryColumnSet",
      propertyName: "items",
      values: { row: 0, columnName: "Name" },
    },
    {
      operation: "insert",
      name: "Code",
      parentName: "primaryColumnSet",
      propertyName: "items",
      values: { row: 1, columnName: "Code" },
    },
    {
      operation: "insert",
      name: "Unit",
      parentName: "primaryColumnSet",
      propertyName: "items",
      values: { row: 2, columnName: "Unit" },
    },
    {
      operation: "insert",
      name: "Price",
      parentName: "primaryColumnSet",
      propertyName: "items",
      values: { row: 3, columnName: "Price" },
    },
  ],
  [
    {
      operation: "insert",
      name: "stockColumnSet",
      parentName: "settings",
      propertyName: "columnSets",
      values: { position: 1, caption: "StockTitle", items: [] },
    },
    {
      operation: "insert",
      name: "InStock",
      parentName: "stockColumnSet",
      propertyName: "items",
      values: { row: 0, columnName: "InStock" },
    },
    {
      operation: "insert",
      name: "IsAvailable",
      parentName: "stockColumnSet",
      propertyName: "items",
      values: { row: 1, columnName: "IsAvailable" },
    },
    {
      operation: "insert",
      name: "Description",
      parentName: "primaryColumnSet",
      propertyName: "items",
      values: { row: 4, columnName: "Description" },
    },
    { operation: "move", name: "Unit", parentName: "stockColumnSet", propertyName: "items", index: 0 },
    {
      operation: "insert",
      name: "DealProducts",
      parentName: "settings",
      propertyName: "details",
      values: {
        caption: "ProductDealsTitle",
        entitySchemaName: "DealProduct",
        filter: { detailColumn: "Product", masterColumn: "Id" },
      },
    },
  ],
);

// An action's name is its class name here, and by it the second list finds what the first has
// inserted, so both must spell it alike. Of the two actions Copy remains, with a title of its own.
// Removing Delete agrees with the change modes at the end, which list Create alone: an action
// added here should fit those modes too.
Quovane.sdk.ActionsMetadataApplier.applyMetadata(
  [
    { operation: "insert", name: "settings", values: { entitySchemaName: "Product", items: [] } },
    { operation: "insert", name: "Quovane.ActionCopy", parentName: "settings", propertyName: "items" },
    { operation: "insert", name: "Quovane.ActionDelete", parentName: "settings", propertyName: "items" },
  ],
  [
    { operation: "remove", name: "Quovane.ActionDelete" },
    {
      operation: "merge",
      name: "Quovane.ActionCopy",
      values: { title: "ProductVariantTitle" },
    },
  ],
);

// The metadata above carries columns but no title, search columns or order for the list, so these
// are set by direct calls.
Quovane.sdk.GridPage.setTitle("Product", "ProductSectionTitle");
// Code can still be searched, although the entry named Code in the list's subtitle now shows
// Category. A product may therefore be found by a code that its row doesn't show.
Quovane.sdk.GridPage.setSearchColumns("Product", ["Name", "Code"]);
// This orders the product section. Choosing a product for a deal goes through the LookupGridPage
// settings, which are made with the deal's configuration, so a change here doesn't belong to that
// list.
Quovane.sdk.GridPage.setOrderByColumns("Product", "Name");
// New variants may be noted on the way; the price list itself is kept in the office.
Quovane.sdk.Module.setChangeModes("Product", [Quovane.ChangeModes.Create]);
