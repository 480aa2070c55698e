/*
 * Shows three buttons, each opening a picker of phone numbers or mail addresses. The first two
 * pickers get a record for each number, with its kind beside it; the direct one gets a single
 * record that has a column for each number. One model serves both shapes, as its columns cover the
 * two.
 */
import { NavigationPanel } from "../../../src/controls/bars/navigationPanel";
import { CommunicationPicker, DirectCommunicationPicker } from "../../../src/controls/record/communicationPicker";
import { ColumnTypes, ViewTypes } from "../../../src/core/vocabulary/enums";
import type { BaseModel } from "../../../src/data/models/baseModel";
import { defineModel } from "../../../src/data/models/modelFactory";
import { Button } from "../../../src/screen/button";
import { Container } from "../../../src/screen/container";
import type { Group } from "../gallery";
import { showPage } from "../page";

/**
 * The direct picker's config and its record use these names as well, so their spelling,
 * BusinesPhone included, has to be the same in all three places.
 */
const columns = ["Id", "Kind", "Number", "MobilePhone", "BusinesPhone", "Fax"];
const Way = defineModel({
  name: "GalleryWay",
  columns: columns.map((name) => ({ name, columnType: ColumnTypes.string })),
});

/**
 * Fills the picker before the button exists, so a press finds the records in place. The rest
 * parameter turns one record or several into the array that setData gets.
 */
function opening(text: string, picker: CommunicationPicker, ...data: BaseModel[]) {
  picker.setData(data);
  return Button.create({ text, cls: "x-button-secondary", handler: () => picker.show() });
}

export const group: Group = {
  title: "Numbers and addresses to choose",
  page: () => {
    // Hides the list of the same name above within this function: here it tells which column holds
    // the label and which the value.
    const columns = { labelColumn: "Kind", valueColumn: "Number" };
    const phones = CommunicationPicker.create({
      viewFieldViewType: ViewTypes.Phone,
      actionConfig: { name: "Phone", ...columns },
    });
    const mails = CommunicationPicker.create({
      viewFieldViewType: ViewTypes.Email,
      actionConfig: { name: "Email", ...columns },
    });
    const direct = DirectCommunicationPicker.create({
      viewFieldViewType: ViewTypes.Phone,
      actionConfig: { name: "Phone", columns: ["MobilePhone", "BusinesPhone", "Fax"] },
    });
    // The last record leaves MobilePhone unset, so one of the three columns named for the direct
    // picker has no number.
    const items = [
      opening(
        "Call",
        phones,
        Way.create({ Kind: "Mobile phone", Number: "+49 721 55512" }),
        Way.create({ Kind: "Work phone", Number: "+49 721 55500" }),
      ),
      opening("Write", mails, Way.create({ Kind: "E-mail", Number: "andrea@lindqvist.example" })),
      opening("Call the office", direct, Way.create({ BusinesPhone: "+49 721 55500", Fax: "+49 721 55599" })),
    ];
    const page = Container.create({ cls: "gallery-page", layout: "fit" });
    page.add(NavigationPanel.create({ docked: "top", title: "Contact", backButton: true }));
    page.add(Container.create({ cls: "gallery-buttons", items }));
    return showPage(page);
  },
};
