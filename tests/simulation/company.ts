import type { Company } from "../../dev/server/company/company";
import type { Model } from "../../dev/server/store/model";
import { id, smallCompany } from "../../dev/server/tests/smallCompany";

const file: Model = {
  name: "ContactFile",
  caption: { "en-GB": "File" },
  primaryDisplayColumnName: "Name",
  columns: [
    { name: "Name", type: "string" },
    { name: "Contact", type: "lookup", referenceSchemaName: "Contact", cascade: true },
    { name: "Data", type: "binary" },
  ],
};

/** What the device keeps. */
export const names = ["SysImage", "Account", "Contact", "Activity", "ContactCommunication", "ContactFile"] as const;
export type Name = (typeof names)[number];

/** Clients know the identifiers of most models by another name than "Id". */
export const keyOf = (model: string) => (["SysImage", "Contact"].includes(model) ? "Id" : "Key");

/** What belongs to a contact, stays with it, and goes with it. */
export const details: readonly string[] = ["ContactCommunication", "ContactFile"];
/** What has a section of its own. */
export const sections: readonly string[] = ["Contact", "Account"];
/** Those of which the device learns what others have deleted. */
export const administrated: readonly string[] = [...sections, "ContactFile"];

const fileColumns = ["Name", "Contact", "CreatedBy", "ModifiedBy", { Name: "Data", ImportBinaryData: true }];

const manifest = {
  Models: Object.fromEntries(names.map((name) => [name, {}])),
  Modules: Object.fromEntries(sections.map((name) => [name, { Model: name, Title: "ContactSectionTitle" }])),
  SyncOptions: {
    // Servers of an older version can't do it.
    UseBatchExport: true,
    ModelDataImportConfig: names.map((Name) => ({
      Name,
      ...(Name === "ContactFile" && { SyncColumns: fileColumns }),
      IsAdministratedByRights: administrated.includes(Name),
    })),
  },
};

const longAgo = "2025-12-01T10:00:00.000Z";

/** A company of a few records, among them details, files, and lookups that lead round in a circle. */
export const company: Company = {
  ...smallCompany,
  models: [...smallCompany.models, file].map((model) => ({
    ...{ ...model, useRecordDeactivation: false },
    ...((names as readonly string[]).includes(model.name) && { primaryColumnName: keyOf(model.name) }),
  })),
  rows: (options) =>
    Array.from(
      [
        ...smallCompany.rows(options),
        ["ContactFile", [{ Id: id(601), Name: "offer.txt", Contact: id(2), Data: Buffer.from("An offer") }]] as const,
      ],
      ([model, rows]) => [model, rows.map((row) => ({ CreatedOn: longAgo, ModifiedOn: longAgo, ...row }))] as const,
    ),
  configuration: { ...smallCompany.configuration, manifest: [manifest] },
};
