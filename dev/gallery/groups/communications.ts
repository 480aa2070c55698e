import { CommunicationPicker, DirectCommunicationPicker } from "../../../src/controls/record/communicationPicker";
import { ColumnTypes, ViewTypes } from "../../../src/core/vocabulary/enums";
import { defineModel } from "../../../src/data/models/modelFactory";
import { Button } from "../../../src/screen/button";
import { node } from "../../../src/screen/nodes";
import type { Group } from "../gallery";

const column = (name: string) => ({ name, columnType: ColumnTypes.string });
const Way = defineModel({
  name: "GalleryWay",
  columns: [
    column("Id"),
    column("Kind"),
    column("Number"),
    column("MobilePhone"),
    column("BusinesPhone"),
    column("Fax"),
  ],
});

function opening(text: string, open: () => void) {
  return Button.create({ text, cls: "x-button-secondary", handler: open }).element.dom;
}

export const group: Group = {
  title: "Numbers and addresses to choose",
  samples: [
    {
      title: "Of records",
      show: () => {
        const phones = CommunicationPicker.create({
          id: "phones",
          viewFieldViewType: ViewTypes.Phone,
          actionConfig: { name: "Phone", labelColumn: "Kind", valueColumn: "Number" },
        });
        const mails = CommunicationPicker.create({
          id: "mails",
          viewFieldViewType: ViewTypes.Email,
          actionConfig: { name: "Email", labelColumn: "Kind", valueColumn: "Number" },
        });
        phones.setData([
          Way.create({ Kind: "Mobile phone", Number: "+49 721 55512" }),
          Way.create({ Kind: "Work phone", Number: "+49 721 55500" }),
        ]);
        mails.setData([Way.create({ Kind: "E-mail", Number: "andrea@lindqvist.example" })]);
        return node(
          "div",
          "gallery-row",
          opening("Call", () => phones.show()),
          opening("Write", () => mails.show()),
        );
      },
    },
    {
      title: "Of columns",
      show: () => {
        const picker = DirectCommunicationPicker.create({
          id: "direct",
          viewFieldViewType: ViewTypes.Phone,
          actionConfig: { name: "Phone", columns: ["MobilePhone", "BusinesPhone", "Fax"] },
        });
        picker.setData([Way.create({ MobilePhone: "", BusinesPhone: "+49 721 55500", Fax: "+49 721 55599" })]);
        return opening("Call the office", () => picker.show());
      },
    },
  ],
};
