import { expect, test } from "vitest";
import "#core/startup/sharedMembers";
import "#data/models/modelUtils";
import "#data/stores/baseStore";
import { define } from "#toolkit/classes/define";
import { classNameOf, find, publishedBase, root } from "#toolkit/classes/registry";
import { PageCodeGenerator } from "./pageCode";

const bases = ["view.BaseGridPage.View", "view.BaseEditGridPage", "view.BasePreviewPage", "view.BaseEditPage"];
const controllers = ["BaseGridPage", "BaseEditGridPage", "BasePreviewPage", "BaseEditPage"];
for (const name of [...bases, ...controllers.map((name) => `controller.${name}`)]) {
  define(`Quovane.${name}`, { options: { id: "", grid: {}, refs: {} } });
}

test.each([
  ["Grid", false, "view.BaseGridPage.View", "controller.BaseGridPage"],
  ["Grid", true, "view.BaseEditGridPage", "controller.BaseEditGridPage"],
  ["Preview", false, "view.BasePreviewPage", "controller.BasePreviewPage"],
  ["Edit", true, "view.BaseEditPage", "controller.BaseEditPage"],
] as const)("a page of the type %s (editable: %s) is made of our bases", (pageType, isEditable, view, controller) => {
  const modelName = `Thing${isEditable ? "s" : ""}`;
  const page = `${modelName}${pageType}Page`;
  // The model may come after the script was written.
  const code = PageCodeGenerator.create({ pageType, modelName, isEditable }).generate();
  const Model = define(modelName, {});
  new Function("Quovane", code)(root);

  const names = root.LastLoadedPageData as { controllerName: string; viewXClass: string };
  expect(names).toEqual({
    controllerName: `Quovane.configuration.${page}Controller`,
    viewXClass: `Quovane.configuration.${page}View`,
  });
  const [View, Controller, Store] = [names.viewXClass, names.controllerName, `Quovane.configuration.${page}Store`].map(
    (name) => find<any>(name),
  );
  expect([publishedBase(View), publishedBase(Controller)].map((base) => base && classNameOf(base))).toEqual([
    `Quovane.${view}`,
    `Quovane.${controller}`,
  ]);
  expect([Controller.Model, Controller.create().refs]).toEqual([Model, { view: `#${page}` }]);
  const isGrid = pageType === "Grid";
  expect(View.create().getCurrentConfig()).toMatchObject({
    id: page,
    grid: isGrid ? { store: `Quovane.configuration.${page}Store` } : {},
  });
  expect(Store?.create().controller).toBe(isGrid ? names.controllerName : undefined);
});
