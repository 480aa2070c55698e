import { featureUtils } from "#core/application/featureUtils";
import { system } from "#core/platform/system";
import { featuresService } from "#core/services/features";
import { type Answers, answer, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published, singleton } from "#toolkit/classes/publish";
import { createByName } from "#toolkit/classes/registry";
import { objectFacade } from "./facade";

export interface Caller {
  phone: string;
  contact: string;
}

/** Collects who is known by which number. Configurations derive theirs, and say how they `load`. */
@published("Quovane.nativeApi.BaseCallerIdDataLoader", { also: ["Quovane.BaseCallerIdDataLoader"] })
export class BaseCallerIdDataLoader extends Base {
  /** The most callers that a loader answers. */
  static MaxRecordCount = 1000;

  load(_config: Answers<[Caller[]]>): void {}

  /** The phone's system wants its numbers in ascending order. */
  normalizeData(contacts: Readonly<Record<string, string>>): Caller[] {
    const callers = Object.entries(contacts).map(([phone, contact]) => ({ phone, contact }));
    return callers.sort((a, b) => Number(a.phone) - Number(b.phone));
  }

  isPhoneNumberValid(phone?: string | null): boolean {
    return typeof phone === "string" && /^[^0].{7,14}$/.test(phone);
  }
}

interface CallerIdManager {
  /** An empty record in place of callers empties the list. */
  updateAddressBook(config: Answers & { data?: readonly Caller[] | Record<string, never> }): void;
  /** Whether the user lets the application name callers. */
  isCallerIdEnabled(config: Answers<[boolean]>): void;
}

/** The list by which the phone names callers who aren't in its address book. */
class CallerId extends objectFacade<CallerIdManager>({ calls: ["updateAddressBook", "isCallerIdEnabled"] }) {
  dataLoaderClassName: string | null = null;
  dataLoader: BaseCallerIdDataLoader | null = null;

  isSupported(): boolean {
    const isPhone = system.name === "iOS" && system.isPhone;
    return isPhone && featuresService().getIsEnabled("UseMobileCallerId") && featureUtils.useDataService();
  }

  setDataLoader(className: string | null): void {
    this.dataLoaderClassName = className;
    this.dataLoader = null;
  }

  /** None where the configuration names no class. */
  getDataLoader(): BaseCallerIdDataLoader | null {
    if (!this.dataLoader && this.dataLoaderClassName) {
      this.dataLoader = createByName<BaseCallerIdDataLoader>(this.dataLoaderClassName);
    }
    return this.dataLoader;
  }

  override updateAddressBook(config: Answers): void {
    const update = super.updateAddressBook.bind(this);
    answer(config, async () => {
      const loader = this.isSupported() ? this.getDataLoader() : null;
      if (!loader) return [];
      const data = await promised<Caller[]>((answers) => loader.load(answers));
      await promised<void>((answers) => update({ data, ...answers }));
      return [];
    });
  }

  clearAddressBook(config: Answers): void {
    if (this.isSupported()) super.updateAddressBook({ ...config, data: {} });
    else run(config.success, config.scope, []);
  }
}

export const callerId = singleton(CallerId, "Quovane.nativeApi.CallerId", { also: ["Quovane.CallerId"] });
