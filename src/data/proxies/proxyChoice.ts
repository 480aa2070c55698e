import { featuresService } from "#core/services/features";
import { DataSourceType, Proxies, ProxyType } from "#core/vocabulary/enums";
import type { applicationUtils } from "#data/application/applicationUtils";
import type { QueryConfig } from "#data/queries/queryConfig";
import { modelCacheService } from "#data/services/modelCache";
import { Base } from "#toolkit/classes/base";
import { find } from "#toolkit/classes/registry";
import { service } from "#toolkit/classes/service";

/** Says which proxy serves an operation; the data utilities publish these rules. */
export class ProxyChoice extends Base {
  getOnlineProxy(): string {
    return featuresService().getIsEnabled("UseMobileDataService") ? Proxies.DataService : Proxies.OData;
  }

  getOfflineProxy(): string {
    return Proxies.SQLite;
  }

  getProxyByType(type: ProxyType | null | undefined): string {
    return type === ProxyType.Offline ? this.getOfflineProxy() : this.getOnlineProxy();
  }

  getDataSourceByProxyType(type: ProxyType | null | undefined): DataSourceType {
    return type === ProxyType.Offline ? DataSourceType.SQLite : DataSourceType.DataService;
  }

  getSimpleLookupProxy(queryConfig?: QueryConfig | null): string | null {
    return modelCacheService().isEnabled() ? this.getOfflineProxy() : this.getProxyName(queryConfig);
  }

  /** The proxy that the mode asks for; none when the query leaves the choice to its caller. `scope`: a model or record. */
  getProxyName(queryConfig?: QueryConfig | null, scope?: unknown): string | null {
    if (isSystem(scope)) return this.getOfflineProxy();
    if (queryConfig && !queryConfig.autoSetProxy) return null;
    if (!find<typeof applicationUtils>("Quovane.ApplicationUtils")?.isOnlineMode()) return this.getOfflineProxy();
    return queryConfig ? queryConfig.getOnlineProxy() : this.getOnlineProxy();
  }
}

function isSystem(scope: unknown): boolean {
  const model = typeof scope === "function" ? scope : (scope as { self?: object } | null | undefined)?.self;
  return (model as { IsSystem?: boolean } | undefined)?.IsSystem === true;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.util.Data": ProxyChoice;
  }
}

/** The rules in force: scripts may replace those of the published object. */
export const proxyChoice = service("Quovane.util.Data", ProxyChoice.create());
