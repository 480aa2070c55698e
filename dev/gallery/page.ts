import { NavigationPanel } from "../../src/controls/bars/navigationPanel";
import { router } from "../../src/device/router/router";
import { BaseRouterManager } from "../../src/device/router/routerManager";
import type { Component } from "../../src/screen/component";
import { Container } from "../../src/screen/container";
import { FieldSet } from "../../src/screen/fieldSet";
import { viewport } from "../../src/screen/viewport";

/** Makes a page the screen's own, so that sheets can come over it and go by the back button. */
export function showPage(page: Container): Element {
  router.initialize(BaseRouterManager.create());
  router.add("page", { handlers: {} });
  router.add("container", {
    handlers: { load: "baseShow", reload: "baseShow", unload: "baseHide" },
    ignoreBackDefault: true,
  });
  router.route("page", page, []);
  viewport.setActiveItem(page);
  return viewport.element.dom;
}

/** A page of fields in groups, as records are edited on. */
export function showFields(title: string, groups: Readonly<Record<string, readonly Component[]>>): Element {
  const page = Container.create({ cls: "gallery-page", layout: "fit" });
  page.add(NavigationPanel.create({ docked: "top", title, backButton: true }));
  const form = page.add(Container.create({ cls: "gallery-form", scrollable: true }));
  for (const [title, items] of Object.entries(groups)) form.add(FieldSet.create({ title, items }));
  return showPage(page);
}
