import { encodeServiceUrl } from "#core/addresses/serverAddress";
import { servicePaths } from "#core/addresses/servicePaths";
import { type Exception, ServerException } from "#core/failures/exceptions";
import { decode } from "#core/texts/json";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { answer } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import type { HttpResponse } from "../requests/httpRequest";
import { type Asked, ask, isPage } from "./ask";

interface Localized extends Asked<string> {
  name: string;
  culture?: string | null;
}

/** The application as the server configures it, and what is to be known of the server before. */
@published("Quovane.MobileCodeService")
export class MobileCodeService extends Base {
  /** What the application is made of, with the state of each part. */
  static getAppMetadata(config: Asked): void {
    answer(config, async () => [read(await load(config, { functionName: "getAppMetadata" }))]);
  }

  /** A script: one of the system's, or a configuration module. */
  static getStructureElement(config: Localized & { isSystem?: boolean }): void {
    const { name, culture, isSystem } = config;
    const element = isSystem ? { name } : { name: "schema", schemaName: name };
    answer(config, async () => {
      const response = await load(config, { functionName: "getStructureElement", culture, ...element });
      const { responseText: script } = response;
      // Nothing works without a manifest, but a module may be empty.
      const isManifest = isSystem && name === "appmanifest";
      if (isPage(script) || (isManifest && !script.trim())) throw failureOf(response);
      return [script];
    });
  }

  /** The metadata of a model, as JSON. */
  static getModelMetadata(config: Localized): void {
    const { name, culture } = config;
    answer(config, async () => {
      const response = await load(config, { functionName: "getModelMetadata", name, culture });
      read(response);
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
      const { responseText } = await load(config, { functionName: "getSystemInfo" });
      return [decode(responseText, true) ?? undefined];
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

/** Something else than JSON didn't come from our server, or not wholly. */
function read(response: HttpResponse): unknown {
  try {
    return decode(response.responseText);
  } catch {
    throw failureOf(response);
  }
}
