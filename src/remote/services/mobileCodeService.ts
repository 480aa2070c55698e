import { encodeServiceUrl } from "#core/addresses/serverAddress";
import { servicePaths } from "#core/addresses/servicePaths";
import { type Exception, ServerException } from "#core/failures/exceptions";
import { decode } from "#core/texts/json";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { answer } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";
import type { HttpResponse } from "../requests/httpRequest";
import { type Asked, ask, isNothing, isPage, isReport, isSystemInfo } from "./ask";

interface Localized extends Asked<string> {
  name: string;
  culture?: string | null;
}

/** The application as the server configures it, and what is to be known of the server before. */
@published("Quovane.MobileCodeService")
export class MobileCodeService extends Base {
  /** What the application is made of, with the state of each part. */
  static getAppMetadata(config: Asked): void {
    answer(config, async () => {
      const response = await load(config, { functionName: "getAppMetadata" });
      return [read(response, ({ models }) => Array.isArray(models))];
    });
  }

  /**
   * A script: one of the system's, or a configuration module. What can't be one may be the word of somebody in between, who
   * says it once; what comes again is a slip of the configuration's, which isn't to end each synchronization. `known` has come
   * before.
   */
  static getStructureElement(config: Localized & { isSystem?: boolean; known?: string }): void {
    const { name, culture, isSystem, known } = config;
    const element = isSystem ? { name } : { name: "schema", schemaName: name };
    const fetchScript = async () => {
      const response = await load(config, { functionName: "getStructureElement", culture, ...element });
      const { responseText: script } = response;
      // Nothing works without a manifest, but a module may do nothing.
      const isManifest = isSystem && name === "appmanifest";
      const isForeign = isPage(script) || isReport(decode(script, true));
      if (isForeign || (isManifest && isIdle(script))) throw failureOf(response);
      return { response, script };
    };
    answer(config, async () => {
      const { script } = await fetchScript();
      if (isScript(script) || script === known) return [script];
      const second = await fetchScript();
      if (second.script !== script && !isScript(second.script)) throw failureOf(second.response);
      return [second.script];
    });
  }

  /** The metadata of a model, as JSON. */
  static getModelMetadata(config: Localized): void {
    const { name, culture } = config;
    answer(config, async () => {
      const response = await load(config, { functionName: "getModelMetadata", name, culture });
      read(response, ({ name, isVirtual, columns }) =>
        Boolean(name && (isVirtual || (Array.isArray(columns) && columns.length > 0))),
      );
      return [response.responseText];
    });
  }

  /** How the server wants users to sign in; nothing where it has no wish. */
  static getAuthScheme(config: Asked): void {
    answer(config, async () => {
      const response = await load(config, { functionName: "getAuthScheme" });
      return [response.responseText ? read(response) : undefined];
    });
  }

  static getWebAppSettings(config: Asked): void {
    answer(config, async () => {
      const response = await load(config, { functionName: "getWebAppSettings" });
      return [response.responseText ? read(response) : {}];
    });
  }

  /** Nothing where the server tells none. */
  static getSystemInfo(config: Asked): void {
    answer(config, async () => {
      const response = await load(config, { functionName: "getSystemInfo" });
      if (!isSystemInfo(response.responseText)) throw failureOf(response);
      return [decode(response.responseText, true) ?? undefined];
    });
  }
}

function load(
  { suppressRequestEvents }: Pick<Asked, "suppressRequestEvents">,
  params: Record<string, string | null | undefined>,
): Promise<HttpResponse> {
  const { workplaceCode } = currentUserInfo;
  const query = Object.entries(workplaceCode ? { ...params, workplaceCode } : params).map(
    ([name, value]) => `${name}=${encodeURIComponent(value ?? "")}`,
  );
  return ask({
    url: `${encodeServiceUrl(servicePaths.MobileCodeServiceUrl)}?${query.join("&")}`,
    isCancelable: true,
    suppressRequestEvents,
    statusOf: ({ status }) => status,
    failureOf,
  });
}

function failureOf(response: HttpResponse): Exception {
  return ServerException.create({ response, message: text("Sys.Exception.Server.General") });
}

/** Something else than JSON didn't come from our server, or not wholly; nor did data that can't be what was asked for. */
function read(response: HttpResponse, isMeant?: (data: Record<string, unknown>) => boolean): unknown {
  let data: unknown;
  try {
    data = decode(response.responseText);
  } catch {
    throw failureOf(response);
  }
  if (isMeant && !(isPlainObject(data) && isMeant(data))) throw failureOf(response);
  return data;
}

/** Whether there is nothing to run: no text, or data such as "null", which the engine would understand. */
const isIdle = (script: string) => isNothing(script) || decode(script, true) !== null;

/** Whether there is something to run, and the engine understands it; it doesn't run. */
export function isScript(text: string): boolean {
  try {
    new Function(text);
    return !isIdle(text);
  } catch (error) {
    return !(error instanceof SyntaxError);
  }
}
