import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { type Exchange, json, type Route } from "../frame";
import { findPlace, findWays } from "../maps/geography";
import { fileAnswer } from "./files";

const files = import.meta.glob<string>("../maps/page/*.{js,css}", { query: "?raw", import: "default", eager: true });
const page = (name: string) => files[`../maps/page/${name}`] ?? "";
const packaged = (path: string) => readFileSync(createRequire(import.meta.url).resolve(path), "utf8");

/** The script of a service, in a scope of its own: a page may have both. */
function writeScript({ server }: Exchange, name: string, home: string) {
  const styles = packaged("leaflet/dist/leaflet.css") + page("sheet.css");
  const body = `(() => {
    ${packaged("leaflet/dist/leaflet.js")}
    const L = window.L.noConflict();
    const mapPage = {
      ...${JSON.stringify({ home, styles, towns: server.company.towns })},
      world: ${packaged("world-atlas/countries-50m.json")},
    };
    ${page("sheet.js")}
    ${page(name)}
  })();`;
  return { status: 200, headers: { "content-type": "text/javascript; charset=utf-8" }, body };
}

/** A pin with a letter; the colour comes without "#". */
function drawPin([letter = "", color = ""]: readonly string[]): string {
  const [text] = letter.slice(0, 3).match(/^[\p{L}\p{N}•]+$/u) ?? [""];
  const fill = /^[\da-f]{6}$/i.test(color) ? color : "ff7777";
  return `<svg xmlns="http://www.w3.org/2000/svg" width="26" height="38" viewBox="0 0 26 38">
    <path d="M13 37C11 27 1 22 1 13a12 12 0 0 1 24 0c0 9-10 14-12 24z" fill="#${fill}" stroke="#0006"/>
    <text x="13" y="18" text-anchor="middle" font-family="sans-serif" font-size="13" font-weight="bold">${text}</text>
  </svg>`;
}

/** Stands in for the services of other companies that draw maps: what they know is where the company's towns are. */
export const maps: readonly Route[] = [
  { method: "GET", path: /^2\.1\/$/, isOpen: true, answer: (exchange) => writeScript(exchange, "yandex.js", "../") },
  {
    method: "GET",
    path: /^maps\/api\/js$/,
    isOpen: true,
    answer: (exchange) => writeScript(exchange, "google.js", "../../"),
  },
  {
    method: "GET",
    path: /^chart$/,
    isOpen: true,
    answer: ({ query }) => fileAnswer(Buffer.from(drawPin(query.get("chld")?.split("|") ?? []))),
  },
  {
    method: "GET",
    path: /^maps\/places$/,
    isOpen: true,
    answer: ({ server, query }) => json([findPlace(server.company.towns, query.get("address") ?? "")].filter(Boolean)),
  },
  {
    method: "GET",
    path: /^maps\/ways$/,
    isOpen: true,
    answer: ({ query }) => json(findWays(JSON.parse(query.get("stops") ?? "[]"))),
  },
];

/** They are well also when the business server isn't. */
export const isOfMaps = (address: string) => maps.some(({ path }) => path.test(address.split("?")[0] ?? ""));
