import { company } from "../dev/server/company";
import type { Company, CompanyOptions } from "../dev/server/company/company";
import type { Row } from "../dev/server/store/model";

/** The demo company with its contacts several times, until there are enough; the further ones with these values. */
export const crowd = (count: number, values: Partial<Row> = {}): Company => ({
  ...company,
  rows: (options: CompanyOptions) =>
    Array.from(company.rows(options), ([model, rows]) => {
      if (model !== "Contact") return [model, rows] as const;
      const copies = Array.from({ length: count }, (_, index) => {
        const row = rows[index % rows.length] as Row;
        return index < rows.length ? row : { ...row, ...values, Id: String(index).padStart(8, "0") + row.Id.slice(8) };
      });
      return [model, copies] as const;
    }),
});
