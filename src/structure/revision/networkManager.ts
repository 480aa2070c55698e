import { featureUtils } from "#core/application/featureUtils";
import { platform } from "#core/platform/platform";
import { MobileCodeService } from "#remote/services/mobileCodeService";
import { type Answers, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { AppMetadata, Difference } from "./appMetadata";
import { type ItemType, ItemTypes } from "./itemTypes";

export interface FetchedItem {
  name: string;
  type: ItemType;
  body: string;
}
type Item = Omit<FetchedItem, "body">;

/** What is new or has changed. Generated pages aren't fetched: who writes them takes them out before. */
function itemsToFetch(difference: Difference): Item[] {
  const itemsOf = (section: keyof Difference, type: ItemType) =>
    [...difference[section].new, ...difference[section].modified].map((name) => ({ name: name as string, type }));
  return [
    ...itemsOf("sys", ItemTypes.Sys),
    ...itemsOf("sourcecode", ItemTypes.Src),
    ...itemsOf("models", ItemTypes.Metadata),
  ];
}

/** Asks the server for the application's structure. After a failure nobody hears of later answers. */
@published("Quovane.Sync.NetworkManager")
export class NetworkManager extends options(Base, {
  culture: option<string | null | undefined>(null),
  /** Hears how many items there are to fetch. */
  fetchBegin: option<((count: number) => void) | null>(null),
  itemFetched: option<((item: FetchedItem) => void) | null>(null),
  allItemsFetched: option<(() => void) | null>(null),
  failure: option<Answers["failure"]>(null),
  cancelled: option<Answers["cancelled"]>(null),
  scope: option<unknown>(null),
}) {
  hasErrors = false;
  appMetadataDifference: Difference | null = null;
  totalItemsToFetch = 0;
  itemsFetched = 0;

  fetchApplicationStructure({ success }: { success: (metadata: AppMetadata) => void }): void {
    const { scope } = this;
    MobileCodeService.getAppMetadata({
      suppressRequestEvents: true,
      success: (metadata) => run(success, scope, [metadata]),
      ...this.endings(),
    });
  }

  fetchItems(difference: Difference): void {
    const items = itemsToFetch(difference);
    this.appMetadataDifference = difference;
    this.totalItemsToFetch = items.length;
    this.itemsFetched = 0;
    run(this.fetchBegin, this.scope, [items.length]);
    const isAtOnce = platform.isWebKit || featureUtils.useAsyncAppStructureLoading();
    const next = () => {
      const item = items.shift();
      if (item) this.fetchItem(item, isAtOnce ? () => {} : next);
    };
    next();
    while (isAtOnce && items.length > 0) next();
  }

  private fetchItem({ name, type }: Item, next: () => void): void {
    const { scope } = this;
    const success = (body: string) => {
      if (this.hasErrors) return;
      this.itemsFetched++;
      run(this.itemFetched, scope, [{ name, type, body }]);
      if (this.itemsFetched === this.totalItemsToFetch) run(this.allItemsFetched, scope, []);
      else next();
    };
    const request = { name, culture: this.culture, suppressRequestEvents: true, success, ...this.endings() };
    if (type === ItemTypes.Metadata) MobileCodeService.getModelMetadata(request);
    else MobileCodeService.getStructureElement({ ...request, isSystem: type === ItemTypes.Sys });
  }

  /** The first of them ends it all. */
  private endings(): Pick<Answers, "failure" | "cancelled"> {
    const end = (name: "failure" | "cancelled") => (exception?: unknown) => {
      if (this.hasErrors) return;
      this.hasErrors = true;
      run(this[name], this.scope, [exception]);
    };
    return { failure: end("failure"), cancelled: end("cancelled") };
  }
}
