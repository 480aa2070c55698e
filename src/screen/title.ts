import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";
import { Component } from "./component";
import { type Made, make } from "./make";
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

export type TitleSetting = Title | string | Made<Title> | null;

/** What an option keeps that holds a title: the one there is with another text, a new one, or none. */
export function titleFrom(
  given: TitleSetting | undefined,
  present: Title | null | undefined,
  defaults: Made<Title>,
  titleClass = "Quovane.Title",
): Title | null {
  if (given === null || given === undefined) return null;
  const config = typeof given === "string" ? { text: given } : given;
  if (!isPlainObject(config)) return config as Title;
  return present ? present.setConfig(config) : make<Title>({ ...defaults, ...config }, titleClass);
}
