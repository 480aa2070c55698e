import { type PageType, PageTypes } from "#core/vocabulary/enums";
import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

interface Page {
  modelName: string;
  pageType: PageType;
  /** A list whose rows are edited in place. */
  isEditable?: boolean;
}

const literal = JSON.stringify;

/**
 * The script of a page that is made of our bases alone, in the form of those that the server delivers: it defines the page's
 * classes and says which they are. The model's class is needed when the script runs.
 */
export function pageCode({ modelName, pageType, isEditable = false }: Page): string {
  const page = `${modelName}${pageType}Page`;
  const isGrid = pageType === PageTypes.Grid;
  const base = isGrid && isEditable ? "BaseEditGridPage" : `Base${pageType}Page`;
  const [view, controller, store] = ["View", "Controller", "Store"].map(
    (role) => `Quovane.configuration.${page}${role}`,
  );
  const define = (kind: string, definition: string) =>
    `Quovane.define(${literal(`Quovane.configuration.${kind}.${page}`)}, ${definition});\n`;

  const viewDefinition = literal({
    also: view,
    extend: isGrid && !isEditable ? "Quovane.view.BaseGridPage.View" : `Quovane.view.${base}`,
    options: { id: page, ...(isGrid && { grid: { store } }) },
  });
  const controllerDefinition = `{
  also: ${literal(controller)},
  extend: ${literal(`Quovane.controller.${base}`)},
  statics: { Model: Quovane.ModelUtils.getClass(${literal(modelName)}) },
  options: { refs: { view: ${literal(`#${page}`)} } },
}`;
  const storeDefinition = literal({
    also: store,
    extend: "Quovane.store.BaseStore",
    options: { model: modelName, controller },
  });
  return [
    `Quovane.LastLoadedPageData = ${literal({ controllerName: controller, viewXClass: view })};\n`,
    define("view", viewDefinition),
    define("controller", controllerDefinition),
    isGrid ? define("store", storeDefinition) : "",
  ].join("");
}

/** Writes the scripts of pages that the server has configured, but not written. */
@published("Quovane.CodeGeneration.PageCodeGenerator")
export class PageCodeGenerator extends options(Base, {
  pageType: null as PageType | null,
  modelName: null as string | null,
  isEditable: false,
}) {
  generate(): string {
    const { pageType, modelName, isEditable } = this;
    return pageCode({ pageType: pageType as PageType, modelName: modelName as string, isEditable });
  }
}
