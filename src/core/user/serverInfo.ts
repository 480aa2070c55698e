import { decode } from "#core/texts/json";
import { Version } from "#core/values/version";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";

interface ProductInfo {
  ProductName: string;
  ProductEdition: string;
  CustomerId: string;
  version: string;
}

/** The product that the server runs; nothing is known until `initialize`. */
class ServerInfo extends Base {
  ProductName: string | null = null;
  ProductEdition: string | null = null;
  CustomerId: string | null = null;
  Version: Version | null = null;

  /** Takes the server's product information: JSON, or the plain text of older servers. */
  initialize(text?: string | null): void {
    const json = text ? decode(text, true) : null;
    const { version, ...product } = isPlainObject(json) ? readProduct(json) : readPlainProduct(text ?? "");
    Object.assign(this, product);
    this.Version = new Version(version);
  }

  /** Compares with a version such as "7.9.1". While nothing is known of the server, neither comparison holds. */
  isLessThan(version: string): boolean {
    return this.Version?.isLessThan(version) ?? false;
  }

  isGreaterThanOrEqual(version: string): boolean {
    return this.Version?.isGreaterThanOrEqual(version) ?? false;
  }
}

function readProduct(json: Record<string, unknown>): ProductInfo {
  const { Major, Minor, Build, Revision } = (json.Version ?? {}) as Record<string, unknown>;
  return {
    ProductName: String(json.ProductName ?? ""),
    ProductEdition: String(json.ProductEdition ?? ""),
    CustomerId: String(json.CustomerId ?? ""),
    // A server of major version 0 is a development build, which has every feature.
    version: json.Version ? [Major === 0 ? 100 : Major, Minor, Build, Revision].join(".") : "",
  };
}

/** Reads "Product (7.8.0.1234) CustomerID = 77". */
function readPlainProduct(text: string): ProductInfo {
  const [, name = text, version = ""] = /^([^(]*)\(([^)]*)\)/.exec(text) ?? [];
  const key = "CustomerID";
  const at = text.indexOf(key);
  return {
    ProductName: name,
    ProductEdition: "",
    CustomerId: at < 0 ? "" : text.slice(at + key.length + 3),
    version,
  };
}

export const serverInfo = singleton(ServerInfo, "Quovane.core.ServerInfo", { also: ["Quovane.ServerInfo"] });
