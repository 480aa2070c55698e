import { published } from "#toolkit/classes/publish";
import { staticFacade } from "./facade";
import { type BaseDynamicLinkReceiver, makeReceiver, summon } from "./receivers";

export interface DynamicLinkManager {
  isSupported(): boolean;
  /** `handler` gets each link that is opened. */
  subscribeOpenEvent(config: { handler: (data: Record<string, unknown>) => void; scope?: unknown }): void;
  unsubscribeOpenEvent(): void;
  openInBrowser(url: string): void;
}

/** Links that lead into the application, wherever they stand. */
@published("Quovane.nativeApi.DynamicLink", { also: ["Quovane.DynamicLink"] })
export class DynamicLink extends staticFacade<Pick<DynamicLinkManager, "openInBrowser">>({ calls: ["openInBrowser"] }) {
  declare static Manager: DynamicLinkManager | undefined;

  /** Made when it is first needed. */
  static receiver: BaseDynamicLinkReceiver | null = null;
  static receiverClassName: string | null = null;

  static initialize(): void {
    this.subscribeOnLinkOpen();
  }

  static unsubscribeFromEvents(): void {
    this.unsubscribeOnLinkOpen();
  }

  static subscribeOnLinkOpen(): void {
    const receiver = this.Manager?.isSupported() ? this.getReceiver() : null;
    if (receiver) this.Manager?.subscribeOpenEvent({ handler: (data) => this.onLinkOpen(data, receiver) });
  }

  static onLinkOpen(data: Record<string, unknown>, receiver = this.getReceiver()): void {
    summon({ kind: "link", data }, (given) => receiver?.openLink(given));
  }

  static unsubscribeOnLinkOpen(): void {
    this.Manager?.unsubscribeOpenEvent();
  }

  /** Who is subscribed already goes on with the receiver before. */
  static setReceiver(className: string | null): void {
    this.receiverClassName = className;
    this.receiver = null;
  }

  static getReceiver(): BaseDynamicLinkReceiver | null {
    this.receiver ??= makeReceiver<BaseDynamicLinkReceiver>(this.receiverClassName);
    return this.receiver;
  }
}
