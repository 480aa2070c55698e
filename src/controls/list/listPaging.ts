import { text } from "#core/texts/texts";
import { Paging } from "#screen/lists/paging";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

/** Loads further pages of a list's store as the user comes to its end. */
@published("Quovane.controls.ListPaging", { also: ["Quovane.ListPaging"] })
export class ListPaging extends options(Paging, { noMoreRecordsText: "" }) {
  /** Beside the spinner stands what is going on. */
  applyLoadTpl(markup: string): string {
    const message = `<div class="x-loading-spinner-message">${text("Sys.DefaultMask.LoadingText")}</div>`;
    return markup.replace(/<\/div>$/, `${message}</div>`);
  }
}
