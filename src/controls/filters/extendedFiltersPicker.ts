/*
 * Puts the form of column filters into a full-screen picker and empties the form when the clear
 * button is tapped. The form is named by its xtype and imported only as a type, so this import
 * doesn't load its module: something else has to do so before a picker is made.
 */
import type { Button } from "#screen/button";
import type { Made, Setting } from "#screen/make";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { fillUp, isPlainObject } from "#toolkit/objects";
import { FullScreenPicker } from "../sheets/fullScreenPicker";
import type { ToolbarSetting } from "../sheets/picker";
import type { PickerToolbar } from "../sheets/pickerToolbar";
import type { ExtendedFiltersPanel } from "./extendedFiltersPanel";
import { cancelByName } from "./filterColumn";

/** The form in which a list is filtered by its columns. Emptying it leaves it open. */
@published("Quovane.controls.ExtendedFiltersPicker", { also: ["Quovane.ExtendedFiltersPicker"] })
export class ExtendedFiltersPicker extends options(FullScreenPicker, {
  component: option<ExtendedFiltersPanel, ExtendedFiltersPanel | Made<ExtendedFiltersPanel>>({
    xtype: "qvextendedfilterspanel",
  }),
  chooseButton: option<Button | null, Setting<Button>>(true),
}) {
  override initialize(): void {
    super.initialize();
    this.addCls("qv-extended-filters-picker");
  }

  override applyToolbar(setting: ToolbarSetting): PickerToolbar | null {
    const config = setting === true ? {} : setting;
    // True stands for a toolbar with nothing set. Plain settings are copied before the cancel
    // button's caption is filled in; whatever else is given goes on to the base class as it is.
    return super.applyToolbar(isPlainObject(config) ? fillUp({ ...config }, cancelByName()) : config);
  }

  override shouldHideOnClear(): boolean {
    return false;
  }

  /** Whoever hears of it can still read what is cleared. */
  override onClearButtonTap(): void {
    super.onClearButtonTap();
    this.component.clear();
  }
}
