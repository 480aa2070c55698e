import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";

type DocumentHandler = (event: Event) => void;

/** Events of the document: those that the phone's shell raises, and the same raised by hand. */
class DocumentEventManager extends Base {
  private readonly names = new Set<string>();

  subscribe(name: string, handler: DocumentHandler, isCapturing = false): void {
    this.names.add(name);
    environment.deviceEvents.addEventListener(name, handler, isCapturing);
  }

  unsubscribe(name: string, handler: DocumentHandler, isCapturing = false): void {
    environment.deviceEvents.removeEventListener(name, handler, isCapturing);
  }

  /** Raises an event that somebody has subscribed to before. */
  fire(name: string): void {
    if (this.names.has(name)) {
      environment.deviceEvents.dispatchEvent(new Event(name, { bubbles: true, cancelable: true }));
    }
  }
}

export const documentEventManager = singleton(DocumentEventManager, "Quovane.DocumentEventManager");
