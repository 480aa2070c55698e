/*
 * Finds one value of the user's profile by its key with a single query; a key without a row gives
 * undefined, while a read that fails rejects for the caller to handle.
 */
import { Filter } from "#data/filters/filter";
import { dataUtils } from "#data/utilities/dataUtils";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";

/** Values of the user's profile, by keys. */
class ProfileData extends Base {
  modelName = "SysMobileProfileData";

  async get(key: string): Promise<unknown> {
    const filters = Filter.create({ property: "Key", value: key });
    const [row] = await dataUtils.load({ modelName: this.modelName, columns: ["Key", "Value"], filters });
    return row?.get("Value");
  }
}

export const profileData = singleton(ProfileData, "Quovane.core.ProfileData", { also: ["Quovane.ProfileData"] });
