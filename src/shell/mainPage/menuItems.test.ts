/*
 * Runs readActions over the registered menu actions and checks which names come out, and in which
 * order.
 */
import { expect, test } from "vitest";
import "#pages/actions/menuActions";
import { menus } from "#sdk/menus";
import { readActions } from "./menuItems";

test("an action that the configuration names without a class is left out of the menu", () => {
  const positioned = { position: 1, caption: "" };
  menus.addMenuAction({ name: "lost", actionClassName: "Test.Lost", ...positioned });
  menus.addMenuAction({ name: "help", actionClassName: "Quovane.PageMenuAction", ...positioned });
  menus.removeMenuAction("logout");
  // Settings has position 0, so it comes before help at 1.
  expect(readActions().map(({ name }) => name)).toEqual(["settings", "help"]);
});
