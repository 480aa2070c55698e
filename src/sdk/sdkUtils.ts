import { FilterTypes } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";

/** Settings that may have a condition under a name of their own. */
type Holder<Name extends string> = { [K in Name]?: Filter };

/** Adds conditions to those that settings have already, and takes them out again. */
class SdkUtils extends Base {
  /** With the name of a group, the condition joins that one, which may be the whole. */
  addFilter<Name extends string>(
    filter: Filter,
    parentFilterName: string | null | undefined,
    holder: Holder<Name>,
    fieldName: Name,
  ): void {
    const present = holder[fieldName];
    if (!present) {
      holder[fieldName] = Filter.from(filter);
      return;
    }
    const groupName = parentFilterName === present.name ? null : parentFilterName;
    // A single condition has no room for a second one.
    const group = present.type === FilterTypes.Group ? present : Filter.group([present]);
    group.addFilter(filter, groupName);
    holder[fieldName] = group;
  }

  /** Without a name, all conditions go. */
  removeFilter<Name extends string>(
    filterName: string | null | undefined,
    holder: Holder<Name>,
    fieldName: Name,
  ): void {
    const present = holder[fieldName];
    if (!filterName || present?.name === filterName) delete holder[fieldName];
    else present?.deleteFilter(filterName);
  }
}

export const sdkUtils = singleton(SdkUtils, "Quovane.SdkUtils");
