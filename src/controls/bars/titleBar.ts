import type { Button } from "#screen/button";
import type { Component } from "#screen/component";
import { Container } from "#screen/container";
import type { Made } from "#screen/make";
import { length } from "#screen/nodes";
import type { Title } from "#screen/title";
import { Toolbar } from "#screen/toolbar";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { titlePlace } from "./titlePlace";

/** Where an item goes, which is to the right unless one of these says "left"; pages say it by `navigationPosition`. */
interface ToolPlace {
  align?: string;
  navigationPosition?: string;
  index?: number;
}
/** What a button of the bar is to be made of. */
export type ToolButton = Made<Button> & ToolPlace;
export type ToolItem = Component | ToolButton | string;

/** A bar with a group of items at each side and the title in the middle of the whole. */
@published("Quovane.controls.TitleBar", { also: ["Quovane.TitleBar"], type: "qvtitlebar" })
export class TitleBar extends options(Toolbar, {
  title: "",
  /** The bar's items; those whose `align` is "left" go to the left group, all others to the right. */
  toolItems: option<Component[], readonly ToolItem[]>([]),
}) {
  private groups: { left: Container | null; right: Container | null } = { left: null, right: null };

  override initialize(): void {
    super.initialize();
    this.addCls("x-titlebar");
    for (const event of ["painted", "resize"]) this.on(event, () => this.refreshTitlePosition());
  }

  // Title

  override applyTitle(title: unknown, old?: Title | null): Title | null {
    const made = super.applyTitle(typeof title === "string" ? title : "", old);
    made?.element.setStyle("opacity", 0);
    if (made === old) this.refreshTitlePosition();
    return made;
  }

  override updateTitle(title: Title | null, old?: Title | null): void {
    super.updateTitle(title, old);
    this.refreshTitlePosition();
  }

  /** Centres the title over the whole bar, as far as the groups leave room. */
  refreshTitlePosition(): void {
    const title = this.readOption("title") as Title | null | undefined;
    if (!title || !this.isPainted()) return;
    const { dom } = title.element;
    dom.style.width = "";
    const place = titlePlace({
      inner: this.innerElement.getWidth(),
      left: this.groups.left?.element.getWidth() ?? 0,
      right: this.groups.right?.element.getWidth() ?? 0,
      title: Math.ceil(dom.getBoundingClientRect().width),
    });
    Object.assign(dom.style, { insetInlineStart: length(place?.left), width: length(place?.width) });
    dom.style.opacity = "";
  }

  // Items

  getLeftContainer(): Container {
    return this.getGroup("left");
  }

  getRightContainer(): Container {
    return this.getGroup("right");
  }

  private getGroup(side: "left" | "right"): Container {
    this.groups[side] ??= this.add<Container>(
      Container.create({
        docked: side,
        cls: "x-titlebar-group",
        defaultType: "button",
        layout: { type: "hbox", align: "center" },
      }),
    );
    return this.groups[side] as Container;
  }

  applyToolItems(items: readonly ToolItem[] | null | undefined, old?: Component[]): Component[] {
    for (const item of old ?? []) item.destroy();
    return (items ?? []).map((item) => this.placeToolItem(item));
  }

  private placeToolItem(given: ToolItem, index?: number): Component {
    const group = this.getGroup(alignOf(given) === "left" ? "left" : "right");
    const item = typeof index === "number" ? group.insert(index, given) : group.add(given);
    if (this.isInitialized) this.refreshTitlePosition();
    return item;
  }

  /** Adds an item to its group, at the index or at the end. */
  addToolItem<T extends Component = Component>(given: T | ToolItem, index?: number): T {
    const item = this.placeToolItem(given, index);
    this.toolItems.push(item);
    return item as T;
  }

  removeToolItem<T extends Component>(item: T): T {
    const index = this.toolItems.indexOf(item);
    if (index >= 0) this.toolItems.splice(index, 1);
    item.destroy();
    this.refreshTitlePosition();
    return item;
  }
}

/** The side that an item asks for. */
function alignOf(given: ToolItem): unknown {
  const config: ToolPlace = (given as Partial<Component>).initialConfig ?? (given as ToolPlace);
  return config.align ?? config.navigationPosition;
}
