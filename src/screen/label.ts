import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Component } from "./component";

/** A text to read; `html` takes markup. */
@published("Quovane.Label", { type: "label" })
export class Label extends options(Component, { baseCls: "x-label" }) {}
