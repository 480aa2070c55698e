import type { Company } from "../../dev/server/company/company";
import type { Model } from "../../dev/server/store/model";
import { Models } from "../../dev/server/store/models";
import { id, smallCompany } from "../../dev/server/tests/smallCompany";
import type { descriptions } from "../offlineStory";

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

const longAgo = "2025-12-01T10:00:00.000Z";

/** A company of a few records, among them details, files, and lookups that lead round in a circle. */
export const company: Company = {
  ...smallCompany,
  models: [...smallCompany.models, file],
  rows: (options) =>
    Array.from(
      [
        ...smallCompany.rows(options),
        ["ContactFile", [{ Id: id(601), Name: "offer.txt", Contact: id(2), Data: Buffer.from("An offer") }]] as const,
      ],
      ([model, rows]) => [model, rows.map((row) => ({ CreatedOn: longAgo, ModifiedOn: longAgo, ...row }))] as const,
    ),
};

/** What the device keeps, in the order in which new records must reach the server. */
export const names = ["SysImage", "Account", "Contact", "Activity", "ContactCommunication", "ContactFile"] as const;
export type Name = (typeof names)[number];

export const appMetadata = { modelTopologicalOrder: names, modelLoops: [["Account", "Contact"]] };

/** Those of which the device learns what others have deleted. */
export const administrated: readonly string[] = ["Account", "Contact", "ContactCommunication", "ContactFile"];

const fileColumns = ["Name", "Contact", "CreatedBy", "ModifiedBy", { Name: "Data", ImportBinaryData: true }];

/** How the server configures its clients. */
export const manifestOf = (options: object) => ({
  Modules: { Contact: { Model: "Contact", Title: "Contacts" }, Account: { Model: "Account", Title: "Accounts" } },
  SyncOptions: {
    ModelDataImportConfig: names.map((Name) => ({
      Name,
      ...(Name === "ContactFile" && { SyncColumns: fileColumns }),
      ...(administrated.includes(Name) && { IsAdministratedByRights: true }),
    })),
    ...options,
  },
});

const isKept = ({ name }: Model) => (names as readonly string[]).includes(name);

/** The same models as the files of a revision describe them. */
export const models = Array.from(new Models(company.models))
  .filter(isKept)
  .map(({ name, primaryDisplayColumnName, columns }) => ({
    ...{ name, primaryColumnName: "Id", primaryDisplayColumnName },
    columns: columns.map((column) => ({
      ...{ name: column.name, type: column.type, referenceSchemaName: column.referenceSchemaName },
      ...(column.type === "lookup" && { referenceColumnName: "Id", cascade: column.cascade === true }),
    })),
  })) as unknown as typeof descriptions;
