/*
 * Lets a button's look and accessible name follow the state of a page. `updateState` swaps the
 * classes of the last state for those of the new one, and keeps them in `stateClasses` so that the
 * next change can take exactly these away.
 */
import { type TextKey, text } from "#core/texts/texts";
import { PageState } from "#core/vocabulary/pages";
import { Button } from "#screen/button";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

const names: Partial<Record<PageState, TextKey>> = {
  [PageState.Default]: "Sys.Synchronization.Label",
  [PageState.DataLoading]: "Sys.DefaultMask.LoadingText",
  [PageState.NoConnection]: "Sys.Exception.NoInternetConnection",
  [PageState.ServiceUnavailable]: "Sys.RetryConnectPage.Message",
  [PageState.DataLoadingError]: "Sys.Exception.Error",
};

/** Shows by its icon how a page's data stand: being loaded, without a connection, refused. */
@published("Quovane.controls.StateButton", { also: ["Quovane.StateButton"], type: "statebutton" })
export class StateButton extends options(Button, {
  iconCls: "qv-state-button-icon",
  state: null as PageState | null,
}) {
  private stateClasses: string[] = [];

  override initialize(): void {
    super.initialize();
    this.addCls("qv-state-button");
  }

  updateState(state: PageState | null, old?: PageState | null): void {
    this.removeCls(this.stateClasses);
    this.stateClasses = [];
    // With null the button is left without state classes, while its accessible name stays as last
    // set.
    if (!state) return;
    this.stateClasses.push(`qv-state-${state}-button`);
    // The first state has no earlier one to come from, so it gets no transition class.
    if (old) this.stateClasses.push(`qv-state-transform-${old}-to-${state}`);
    this.addCls(this.stateClasses);
    const name = names[state];
    // A name given at creation wins over the state's own.
    if (name && !this.initialConfig.accessibleName) this.setConfig({ accessibleName: text(name) });
  }
}
