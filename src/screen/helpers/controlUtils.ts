import { system } from "#core/platform/system";
import { text } from "#core/texts/texts";
import type { AnyClass } from "#toolkit/classes/base";
import { enter, find, isOrDerives } from "#toolkit/classes/registry";
import { functionsOf, replaceable } from "#toolkit/classes/replaceable";
import type { Component } from "../component";
import type { Container } from "../container";
import { blurOnTouchElsewhere } from "../focus";

const messageId = "SearchNeededMessage";

function isA(component: Component, name: string): boolean {
  const cls = find<AnyClass>(name);
  return cls !== undefined && isOrDerives(component, cls);
}

/** What the controls of record pages share: identifiers, and finding one another. */
export const controlUtils = {
  getFieldId(viewId: string, columnPath: string, mode: string, recordId?: string | null): string {
    const column = columnPath.replaceAll(".", "_");
    return [viewId, mode, column, ...(recordId ? [recordId] : []), "Column"].join("_");
  },

  getColumnSetId(modelName: string, columnSetName: string, mode: string): string {
    return [modelName, mode, columnSetName, "ColumnSet"].join("_");
  },

  /** The record panel that holds a field, or only the page's main one. */
  getPanelFromField(field: Component, mainOnly = false): Component | null {
    let at = field.parent as Component | null;
    if ((at as { isDecorator?: boolean } | null)?.isDecorator) at = at?.parent ?? null;
    for (; at; at = at.parent) {
      const isPanel = isA(at, "Quovane.RecordPanel");
      if (isPanel && (!mainOnly || at.initialConfig.isMain)) return at;
      if (!isPanel && !isA(at, "Quovane.ColumnSet")) return null;
    }
    return null;
  },

  /** Says in the container that its data come only after a search, or takes that back. */
  showSearchNeededMessage(isShown: boolean, container: Container): void {
    const present = container.getItem(messageId);
    if (!isShown) present?.hide();
    else {
      const cls = "qv-search-needed-message";
      const made = { itemId: messageId, cls, text: text("Sys.ShowDataWithSearchOnly.Message") };
      (present ?? container.add(made)).show();
    }
  },

  /** On Android a touch beside the focused input also closes the soft keyboard. */
  alterDefaultBrowserBehaviour(): void {
    if (system.name === "Android") blurOnTouchElsewhere.closesKeyboard = true;
  },

  /** Whether the system writes the first letter of a text large by itself. */
  isAutoCapitalizingSupported(): boolean {
    return system.name === "Android" ? system.major >= 5 : system.name === "iOS";
  },

  getDOMTouchEventName(): "touchstart" | "mousedown" {
    return "ontouchstart" in window ? "touchstart" : "mousedown";
  },
};

enter(controlUtils, ["Quovane.util.Control", "Quovane.ControlUtils"]);
replaceable(
  "Quovane.util",
  functionsOf(
    controlUtils,
    "getFieldId",
    "getColumnSetId",
    "getPanelFromField",
    "alterDefaultBrowserBehaviour",
    "isAutoCapitalizingSupported",
    "getDOMTouchEventName",
  ),
);
