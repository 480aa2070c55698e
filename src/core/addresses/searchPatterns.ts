import { replaceable } from "#toolkit/classes/replaceable";

// Each character has one way to match, and a start is tried once for each run of characters that it may begin with:
// the time grows with the length of the text, whatever the text is.
const scheme = String.raw`(?=[a-z])(?<!\b[a-z][\w-]*?)[a-z][\w-]+:(?:\/{1,3}|[a-z0-9%])`;
const host = String.raw`(?<!\w[.-]+|\b[a-z0-9]+)[a-z0-9.-]+\.[a-z]{2,4}\/`;
const group = String.raw`\((?:[^\s()<>]|\([^\s()<>]+\))*\)`;
const end = "[^\\s`!()\\[\\]{};:'\".,<>?«»“”‘’]";

export const { getUrlRegExp, getEmailRegExp } = replaceable("Quovane.util", {
  /** Finds web addresses in a text; the whole address is the first group. */
  getUrlRegExp(): RegExp {
    return new RegExp(`\\b((?:${scheme}|www\\d{0,3}\\.|${host})(?:[^\\s()<>]|${group})+(?:${group}|${end}))`, "gi");
  },

  /** Finds e-mail addresses in a text. */
  getEmailRegExp(): RegExp {
    return new RegExp(String.raw`${local}(?:\.${local})*@(?:${domain})(?::\d{1,5})?`, "gi");
  },
});

const local = String.raw`[\w~!$%^&*=+}{'?-]+`;
const domains = "aero|arpa|biz|com|coop|edu|gov|info|int|mil|museum|name|net|org|pro|travel|mobi|[a-z][a-z]";
const domain = String.raw`\w[\w-]*(?:\.[\w-]+)*\.(?:${domains})|\d{1,3}\.\d{1,3}\.\d{1,3}\.\d{1,3}`;
