import type { User } from "./company/company";
import type { Rights } from "./rights";
import { is } from "./store/conditions";
import type { Models } from "./store/models";
import type { Asker, Condition, Query, Records } from "./store/query";

/** Values that belong to a user or a role each. */
const personalModels = new Set(["AdminUnitFeatureState", "SysSettingsValue"]);
/** The type of a unit that is a user; all others are roles. */
const userType = 4;

/** The records as a user may use them: whatever the service, this is what it reads and writes. */
export function allowedRecords(records: Records, rights: Rights, user: User): Records {
  const read = <Read extends Pick<Query, "model" | "where">>(query: Read): Read => {
    rights.check(user, query.model, "read");
    if (!personalModels.has(query.model)) return query;
    const own = ownValues(records.models, user);
    return { ...query, where: query.where ? { all: [own, query.where] } : own };
  };
  /** Where a path leads to records that the user may not read, there are none for it. */
  const limited = (asker: Asker, model: string): Asker => ({
    ...asker,
    sees: (other) => other === model || rights.allow(user, other, "read"),
  });
  return {
    models: records.models,
    select: (query, asker) => records.select(read(query), limited(asker, query.model)),
    count: (query, asker) => records.count(read(query), limited(asker, query.model)),
    readFile(model, id, column) {
      rights.check(user, model, "read");
      return records.readFile(model, id, column);
    },
    insert(model, values, asker) {
      rights.check(user, model, "write");
      return records.insert(model, values, asker);
    },
    update(model, where, values, asker) {
      rights.check(user, model, "write");
      return records.update(model, where, values, limited(asker, model));
    },
    delete(model, where, asker) {
      rights.check(user, model, "delete");
      return records.delete(model, where, limited(asker, model));
    },
    transaction: (work) => records.transaction(work),
  };
}

/** Clients take the value of any role for theirs: so they get none of roles that the user hasn't. */
function ownValues(models: Models, user: User): Condition {
  const unit = "SysAdminUnit";
  const isUser = is(`${unit}.SysAdminUnitTypeValue`, userType, "number");
  const hasRole: Condition = {
    exists: { model: "SysUserInRole", column: "SysRole", parentColumn: unit, where: is("SysUser", user.id) },
  };
  return { any: [{ isNull: { path: unit } }, isUser, ...(models.has("SysUserInRole") ? [hasRole] : [])] };
}
