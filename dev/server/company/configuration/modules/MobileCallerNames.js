// Names callers whom the address book of the phone doesn't know.

Quovane.define("Quovane.configuration.CallerNames", {
  extend: "Quovane.BaseCallerIdDataLoader",
  load({ success, failure, scope }) {
    Quovane.DataUtils.loadRecords({
      modelName: "Contact",
      columns: ["Name", "MobilePhone"],
      pageSize: this.self.MaxRecordCount,
      success: (records) => {
        /** @type {Record<string, string>} */
        const names = {};
        for (const record of records) {
          // Digits alone make the key: "+44 (20) 55" becomes "442055". A contact without a number
          // gives an empty string, on which replace still works.
          const phone = (record.get("MobilePhone") || "").replace(/\D/g, "");
          // Where two contacts share a number, the one read later gives the name.
          if (this.isPhoneNumberValid(phone)) names[phone] = record.get("Name");
        }
        success.call(scope, this.normalizeData(names));
      },
      failure,
      scope,
    });
  },
});
Quovane.CallerId.setDataLoader("Quovane.configuration.CallerNames");
