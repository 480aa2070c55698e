// What pages have in common that show many records at a glance. They say how these are read and shown.

// The pages need a screen.
if (Quovane.controller?.BasePage) {
  Quovane.define("Quovane.configuration.OverviewView", {
    extend: "Quovane.view.BasePage",
    options: { layout: "fit", navigationPanel: { menuButton: true } },
    /**
     * Says why there is nothing to see, and offers another try where something has failed. Records, and what else a page waits
     * for, have a reason each, which null takes back.
     */
    explain(/** @type {string} */ source, reason, hasFailed = false) {
      this.reasons = { ...this.reasons, [source]: reason && { reason, hasFailed } };
      const shown = Object.values(this.reasons).find(Boolean);
      this.remove(this.note);
      const text = { xtype: "label", cls: "x-list-message", text: shown?.reason };
      const button = {
        ...{ xtype: "button", cls: "x-list-retry x-button-secondary", handler: () => this.fire("retry") },
        text: LocalizableStrings["Sys.RetryConnectPage.RetryButton.Caption"],
      };
      this.note =
        shown &&
        this.add({
          xtype: "container",
          ...{ cls: "x-form-fieldset", centered: true, width: "calc(min(100%, 480px) - 32px)" },
          items: [text, ...(shown.hasFailed ? [button] : [])],
        });
    },
  });

  Quovane.define("Quovane.configuration.OverviewController", {
    extend: "Quovane.controller.BasePage",
    options: { control: { view: { retry: "tryAgain" } } },
    launch() {
      this.initializeNavigationTitle();
      this.loadData();
      Quovane.SyncManager.on("syncfinish", "onSyncFinish", this);
      return this.callBase();
    },
    /** The server counts what the user has changed once it was sent. */
    onSyncFinish(_queue, /** @type {any} */ { runType }) {
      if (runType === Quovane.SyncRunType.Export) this.loadData();
    },
    loadData() {
      const end = () => this.isDestroyed || this.setMasked(false);
      this.setMasked(true);
      this.readRecords({
        cancellationId: this.getCancellationId("loadData"),
        success: (/** @type {any} */ read) => {
          end();
          if (this.isClosed()) return;
          this.hasRecords = true;
          this.getView().explain("records", null);
          this.showRecords(read);
        },
        failure: (/** @type {any} */ exception) => {
          end();
          if (this.isClosed()) return;
          // What was read before can still be seen.
          if (this.hasRecords) Quovane.MessageBox.showException(exception);
          this.offerRetry(exception);
        },
        // Of some failures the application has told the user already.
        cancelled: (/** @type {any} */ exception) => {
          end();
          if (exception && !this.isClosed()) this.offerRetry(exception);
        },
      });
      return Promise.resolve();
    },
    offerRetry(exception) {
      if (!this.hasRecords) this.getView().explain("records", exception.getMessage(), true);
      // Once there is a connection again, nobody has to ask anew.
      Quovane.Application.on("online", "tryAgain", this, { single: true });
    },
    tryAgain() {
      return this.loadData();
    },
    /** Somebody has saved a record on another page. */
    refreshDirtyData() {
      return this.loadData();
    },
  });
}
