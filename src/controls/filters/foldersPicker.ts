import { type TextKey, text } from "#core/texts/texts";
import { FolderType } from "#core/vocabulary/pages";
import type { BaseModel } from "#data/models/baseModel";
import type { AnimationConfig } from "#screen/animations";
import type { Container } from "#screen/container";
import { ListRow } from "#screen/lists/listRow";
import type { IconName } from "#screen/look/icons";
import type { Made } from "#screen/make";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { RecordModel } from "#toolkit/records/record";
import type { Store } from "#toolkit/records/store";
import { List } from "../list/list";
import type { RowData } from "../list/rowTemplate";
import { FullScreenPicker } from "../sheets/fullScreenPicker";

/** Its button leads to the folders within. */
@published("Quovane.controls.FolderRow", { type: "qvfolderrow" })
export class FolderRow extends ListRow {
  protected override get disclosureSign(): readonly [IconName, TextKey] {
    return ["chevron-right", "Sys.FoldersPicker.DefaultTitle"];
  }
}

/** A list of folders, and the folder in which they lie; none at the top. */
interface Level {
  readonly list: List;
  readonly parentRecord: BaseModel | null;
}

const icons = new Map<unknown, string>([
  [FolderType.Static, "qv-folder-static-icon"],
  [FolderType.Dynamic, "qv-folder-dynamic-icon"],
  [FolderType.Favorite, "qv-folder-favorite-icon"],
]);

const slide = { type: "slide", duration: 300 } as const;

/**
 * Folders level by level. Raises "folderselected" (list, index, row, record), "folderexpanded" (list, record) for a folder to
 * be entered, and "listitemchanged" (picker, parentRecord, list) when a level comes to be seen: its list may have to be read.
 */
@published("Quovane.controls.FoldersPicker", { also: ["Quovane.FoldersPicker"] })
export class FoldersPicker extends options(FullScreenPicker, {
  layout: { type: "card" },
  component: option<Container, Container | Made<Container>>({
    xtype: "container",
    layout: "card",
    maskConfig: { indicator: true },
  }),
  forwardAnimation: { ...slide, direction: "left" } as AnimationConfig,
  backwardAnimation: { ...slide, direction: "right" } as AnimationConfig,
}) {
  private readonly levels: Level[] = [];

  override initialize(): void {
    super.initialize();
    this.addCls("qv-folders-picker");
  }

  createList(store: Store): List {
    const list = List.create({
      store,
      defaultType: "qvfolderrow",
      primaryColumn: "Name",
      prepareDataFn: prepareFolder,
      useIcons: true,
      grouped: true,
      onItemDisclosure: true,
      disclosureProperty: "HasChildren",
      preventSelectionOnDisclose: false,
      maskConfig: { indicator: true, transparent: true },
      delayedMaskConfig: { transparent: true },
    });
    store.on("beforeload", () => void list.setMasked(true), list);
    store.on("load", () => void list.setMasked(false), list);
    list.on("itemtap", (...args: unknown[]) => void this.fire("folderselected", ...args));
    return list.on("disclosuretap", (_list: List, _actions: unknown, record: RecordModel) => {
      this.fire("folderexpanded", list, record);
    });
  }

  /** Puts a list on top. One that isn't activated waits until the user comes back to it. */
  addList(list: List, parentRecord: BaseModel | null = null, shouldActivate: unknown = true): void {
    this.levels.push({ list, parentRecord });
    this.component.add(list);
    if (shouldActivate !== false) this.showTop(this.forwardAnimation);
  }

  clearListCollection(): void {
    this.component.activeItemAnimation?.stop();
    for (const { list } of this.levels.splice(0)) list.destroy();
  }

  /** A level, counted from the top one down or, reversed, from the one that is shown. */
  getListCollectionItem(index: number, reverse = false): Level | undefined {
    return this.levels[reverse ? this.levels.length - 1 - index : index];
  }

  private showTop(animation: AnimationConfig, done?: () => void): void {
    const { list, parentRecord } = this.levels.at(-1) as Level;
    this.setConfig({ title: String(parentRecord?.get("Name") ?? text("Sys.FoldersPicker.DefaultTitle")) });
    this.fire("listitemchanged", this, parentRecord, list);
    this.component.animateActiveItem(list, this.isPainted() ? animation : null, done);
  }

  /** The way back leads through the levels first. */
  override onCancelButtonTap(): void {
    if (this.levels.length < 2) {
      super.onCancelButtonTap();
      return;
    }
    const left = this.levels.pop();
    this.showTop(this.backwardAnimation, () => left?.list.destroy());
  }
}

function prepareFolder(this: List, data: object, _index: number, record: RecordModel): RowData {
  const row = this.convertRecordData({ data: data as Record<string, unknown>, record });
  return { ...row, iconCls: icons.get(record.get("FolderType")) };
}
