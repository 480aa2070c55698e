/*
 * Shows a folder picker that walks through a small tree of folders held in memory. Opening it
 * clears the picker and adds a list of the top level, and expanding a folder adds a further list
 * with what lies in it. Each of these lists gets a store made on demand from one flat table, in
 * which a folder names its parent.
 */
import { NavigationPanel } from "../../../src/controls/bars/navigationPanel";
import { FoldersPicker } from "../../../src/controls/filters/foldersPicker";
import type { List } from "../../../src/controls/list/list";
import { FolderType } from "../../../src/core/vocabulary/pages";
import type { BaseModel } from "../../../src/data/models/baseModel";
import { builtInModels } from "../../../src/data/models/systemModels";
import { Button } from "../../../src/screen/button";
import { Container } from "../../../src/screen/container";
import { Store } from "../../../src/toolkit/records/store";
import type { Group } from "../gallery";
import { showPage } from "../page";

const { Static, Dynamic, Favorite } = FolderType;
const FolderItem = builtInModels["Quovane.model.FoldersModel"];

/** Names of folders, with the kind of each and the one in which it lies. */
const folders: readonly [name: string, type: number, parent?: string][] = [
  ["Key accounts", Favorite],
  ["Northern Europe", Static],
  ["Visited this quarter", Dynamic],
  ["Customers of the former branch office in Karlsruhe and its surroundings", Static],
  ["Norway", Static, "Northern Europe"],
  ["Sweden", Static, "Northern Europe"],
  ["Bergen", Dynamic, "Norway"],
];

/**
 * Undefined as parent yields the top level, since those rows have no third entry. For "Northern
 * Europe" the result is Norway and Sweden, of which Norway has children because Bergen names it. A
 * name serves as Id and as link to the parent, so names must be unique.
 */
function makeStore(parent: string | undefined): Store {
  const data = folders
    .filter(([, , above]) => above === parent)
    .map(([Name, type]) =>
      FolderItem.create({
        Id: Name,
        Name,
        FolderType: type,
        Group: type === Favorite ? 0 : 1,
        HasChildren: folders.some(([, , above]) => above === Name),
      }),
    );
  return Store.create({ model: FolderItem, data, grouper: { property: "Group" }, autoDestroy: true });
}

function makePage(): Container {
  const picker = FoldersPicker.create({ id: "folders", popup: { ignoreBack: false } });
  const enter = (folder: BaseModel | null) =>
    picker.addList(picker.createList(makeStore(folder ? String(folder.get("Name")) : undefined)), folder);
  picker.on("folderexpanded", (_list: List, folder: BaseModel) => enter(folder));
  const page = Container.create({ cls: "gallery-page" });
  page.add(NavigationPanel.create({ docked: "top", title: "Contacts" }));
  // Clearing comes first, or the lists of an earlier walk would still be there under the new top
  // level.
  const open = () => {
    picker.clearListCollection();
    enter(null);
    picker.show();
  };
  page.add(Button.create({ text: "Folders", handler: open }));
  // Opens the picker on the first painting only; after that it takes the button.
  page.on("painted", open, null, { single: true });
  // The picker isn't added to the page, so the page's end has to be passed on to it.
  page.on("destroy", () => picker.destroy());
  return page;
}

export const group: Group = { title: "Folders", page: () => showPage(makePage()) };
