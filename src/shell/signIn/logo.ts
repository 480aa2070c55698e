import { Component } from "#screen/component";

/** The application's sign, with its name. */
export function logo(): Component {
  return Component.create({ cls: "qv-logo", text: document.title });
}
