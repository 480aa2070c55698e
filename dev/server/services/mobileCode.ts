/*
 * Answers the requests by which a client fetches its application: metadata, scripts, models,
 * settings and who is signed in. The route picks a function by the name in the query and hands it
 * a Structure built anew for that request, so changed switches and another workplace take effect
 * at once.
 */
import { type Answer, type Exchange, json, type Route } from "../frame";
import { Structure } from "../structure/structure";
import { productInfo, userInfo } from "./systemData";

/** What clients ask for by name to build the application. */
const functions: Readonly<Record<string, (exchange: Exchange, structure: Structure) => Answer>> = {
  getAppMetadata: (_exchange, structure) => json(structure.contents()),
  getStructureElement({ query }, structure) {
    const name = query.get("name");
    if (name === "appmanifest") return script(structure.manifest(cultureOf(query)));
    // A name other than "appmanifest" or "schema" gives undefined, which script answers with 404.
    return script(name === "schema" ? structure.module(query.get("schemaName") ?? "") : undefined);
  },
  getModelMetadata({ query }, structure) {
    const model = structure.model(query.get("name") ?? "", cultureOf(query));
    return model ? json(model) : { status: 404 };
  },
  getWebAppSettings: () => json({ DisableODataSystemTablesAccess: false }),
  // Whatever rights somebody has: who it is may always be known.
  getSystemInfo: ({ server: { switches, store }, user, asker }) =>
    json({
      ProductInfo: productInfo(switches.version),
      UserInfo: { ...userInfo(store, asker, user.culture), ...switches.userValues[user.name] },
    }),
};

export const mobileCode: readonly Route[] = [
  {
    method: "GET",
    path: /^Mobile\/Services\/MobileCodeService\.ashx$/,
    answer(exchange) {
      const { company, switches } = exchange.server;
      const name = exchange.query.get("functionName") ?? "";
      const workplace = exchange.query.get("workplaceCode") ?? "";
      const structure = new Structure(exchange.records.models, company.configuration, switches.structure, workplace);
      // Looks at own keys only, so that a name like "toString" doesn't reach an inherited
      // function. For an unknown name the route passes by returning undefined.
      return Object.hasOwn(functions, name) ? functions[name]?.(exchange, structure) : undefined;
    },
  },
];

/**
 * An empty culture falls back too, which "??" wouldn't do.
 */
const cultureOf = (query: URLSearchParams) => query.get("culture") || "en-GB";

function script(body: string | undefined): Answer {
  // Only undefined counts as missing; an empty script is still sent with 200.
  if (body === undefined) return { status: 404 };
  return { status: 200, headers: { "content-type": "text/javascript; charset=utf-8" }, body };
}
