/*
 * Shows lookup fields and combo boxes in their various states. The lookup fields read 240 contacts
 * through proxies in memory; the combo boxes are given no more than the model's name. What is
 * known about that model is therefore registered first, before any field is created.
 */
import { ComboBox } from "../../../src/controls/fields/comboBox";
import { LookupEdit } from "../../../src/controls/fields/lookupEdit";
import { lookupGridPage } from "../../../src/sdk/gridPage";
import { structureLoader } from "../../../src/structure/loading/structureLoader";
import type { ConfigOf } from "../../../src/toolkit/classes/base";
import { Store } from "../../../src/toolkit/records/store";
import { Contact, makeContacts } from "../contacts";
import type { Group } from "../gallery";
import { MemoryProxy } from "../memoryProxy";
import { showFields } from "../page";

const contacts = makeContacts(240);
/**
 * Taken from the array that the proxies serve, so a value shown in a field is also among the
 * records that can be picked.
 */
const [first, second, third] = contacts;
const modelName = "GalleryContact";

/**
 * Every field gets a proxy of its own over the same contacts. The caller's settings come last and
 * may replace the model or the store.
 */
function lookup(id: string, config: ConfigOf<LookupEdit>): LookupEdit {
  const store = { autoSetProxy: false, proxy: MemoryProxy.create({ records: contacts }) };
  return LookupEdit.create({ id, modelName, store, ...config });
}

/** What the modules of the model would do. */
function configure(): void {
  structureLoader.modelsCache.push(modelName);
  lookupGridPage.setSubtitleColumns(modelName, ["JobTitle", "Account"]);
  lookupGridPage.setImageColumn(modelName, "Photo");
  // Made at the first showing and kept on the model, so later showings find the same store. It
  // holds the first nine contacts, at positions 0 to 8.
  Contact.Store ??= Store.create({ model: Contact, data: contacts.slice(0, 9) });
}

function makeFields(): Element {
  configure();
  // Made ahead of the others, because the error is set by a call on the finished field and not
  // through its configuration.
  const invalid = lookup("invalid", { label: "Owner", required: true });
  invalid.setIsValid(false, "Enter a value");
  return showFields("Lookups", {
    "Any number of records": [
      lookup("lookup", { label: "Contact", value: first }),
      lookup("adding", {
        label: "Reports to",
        placeHolder: "Nobody",
        defaultPickerConfig: { addButton: true },
      }),
      lookup("several", { label: "Participants", value: [first, second, third], multiSelect: true }),
      invalid,
      lookup("readonly", { label: "Created by", value: second, readOnly: true }),
      lookup("disabled", { label: "Approved by", value: second, disabled: true }),
      lookup("related", { label: "Account", value: third, useAsLabel: true }),
    ],
    "A small table": [
      ComboBox.create({ id: "combo", modelName, label: "Status", value: second }),
      ComboBox.create({ id: "comboempty", modelName, label: "Category", placeHolder: "None" }),
    ],
  });
}

export const group: Group = { title: "Lookups", page: makeFields };
