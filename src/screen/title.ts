import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Component } from "./component";
import { node } from "./nodes";

/** The title of a bar, a sheet or a group of fields. Raises "tap" (title, event). */
@published("Quovane.Title", { type: "title" })
export class Title extends options(Component, { baseCls: "x-title" }) {
  protected override createElement(): HTMLElement {
    const root = node("div");
    root.role = "heading";
    root.ariaLevel = "2";
    return root;
  }

  override initialize(): void {
    super.initialize();
    this.element.on("tap", (event) => this.fire("tap", this, event));
  }
}

export type TitleSetting = Title | string | Record<string, unknown> | null;
