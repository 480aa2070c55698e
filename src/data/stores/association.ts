import type { Filter } from "#data/filters/filter";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { HasManyAssociation } from "#toolkit/records/association";

/** The details of a record: those rows that refer to it and meet the filters. */
@published("Quovane.model.Association", { also: ["Quovane.Association"] })
export class Association extends options(HasManyAssociation, { filters: null as Filter | null, type: "hasmany" }) {}
