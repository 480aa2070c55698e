import { genGuid } from "#core/values/guid";
import { enter, namespace } from "#toolkit/classes/registry";
import { replaceable } from "#toolkit/classes/replaceable";

const isoDate =
  /^-?(?:[1-9]\d*)?\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\d|3[01])T(?:[01]\d|2[0-3])(?::[0-5]\d){2}(?:\.\d+)?Z?$/;

/** The functions for texts; others of their table stand in truncate and displayValues. */
export const stringUtils = replaceable("Quovane.util.String", {
  replaceAll: (target: string, find: string, replace: string): string => target.split(find).join(replace),
  startsWith: (target: string, text: string): boolean => target.startsWith(text),
  endsWith: (target: string, text: string): boolean => target.endsWith(text),

  contains(target: string, text: string, caseInsensitive = false): boolean {
    return caseInsensitive ? target.toLowerCase().includes(text.toLowerCase()) : target.includes(text);
  },

  /** Makes an address that no cache knows. */
  urlAppendHash: (url: string): string => `${url}${url.includes("?") ? "&" : "?"}hash=${genGuid()}`,
  getUniformString: (length: number, symbol: string): string => symbol.repeat(Math.max(0, length)),
  reverseStr: (text: string): string => [...text].reverse().join(""),
  isDate: (value: unknown): boolean => typeof value === "string" && isoDate.test(value),
  capitalize: (value: string): string => value.charAt(0).toUpperCase() + value.slice(1),
  uncapitalize: (value: string): string => value.charAt(0).toLowerCase() + value.slice(1),

  /** The text that markup shows. Nothing in it runs or is loaded. */
  getTextFromHtml(html: string): string {
    if (!html) return html;
    return new DOMParser().parseFromString(html, "text/html").body.textContent?.trim() ?? "";
  },
});
enter(namespace("Quovane.util.String"), ["Quovane.util.String", "Quovane.String"]);

export const { getAttributeValue } = replaceable("Quovane.util", {
  uncapitalize: stringUtils.uncapitalize,

  /** The value of an attribute at its first place in markup, or null. */
  getAttributeValue(html: string, name: string): string | null {
    for (let at = html.indexOf(`${name}=`); at >= 0; at = html.indexOf(`${name}=`, at + 1)) {
      const value = /^["']([^"']*)["']/.exec(html.slice(at + name.length + 1));
      if (value) return value[1] ?? "";
    }
    return null;
  },
});
