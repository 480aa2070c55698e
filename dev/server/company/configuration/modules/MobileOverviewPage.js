// What pages have in common that show many records at a glance. They say how these are read and shown.

// The pages need a screen.
if (Quovane.controller?.BasePage) {
  Quovane.define("Quovane.configuration.OverviewController", {
    extend: "Quovane.controller.BasePage",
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
          if (!this.isClosed()) this.showRecords(read);
        },
        failure: (/** @type {any} */ exception) => {
          end();
          if (this.isClosed()) return;
          Quovane.MessageBox.showException(exception);
          // Once there is a connection again, nobody has to ask anew.
          Quovane.Application.on("online", "loadData", this, { single: true });
        },
        cancelled: end,
      });
      return Promise.resolve();
    },
    /** Somebody has saved a record on another page. */
    refreshDirtyData() {
      return this.loadData();
    },
  });
}
