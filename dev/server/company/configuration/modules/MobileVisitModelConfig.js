// Visits: what field service writes down at the door.

Quovane.sdk.GridPage.setTitle("Visit", "VisitSectionTitle");
Quovane.sdk.GridPage.setPrimaryColumn("Visit", "Title");
Quovane.sdk.GridPage.setSubtitleColumns("Visit", ["Account", "StartDate"]);
// Visits with the latest StartDate come first. StartDate is a subtitle column too, so the list
// shows the value by which it is ordered.
Quovane.sdk.GridPage.setOrderByColumns("Visit", { column: "StartDate", orderType: Quovane.OrderTypes.DESC });

Quovane.sdk.RecordPage.addColumnSet("Visit", { name: "primaryColumnSet", isPrimary: true }, [
  { name: "Title" },
  { name: "Account" },
  { name: "StartDate" },
  { name: "Report", isMultiline: true },
]);
