import { ComboBox } from "#controls/fields/comboBox";
import { ColumnSet } from "#controls/record/columnSet";
import { text } from "#core/texts/texts";
import { BasePageView } from "#pages/base/basePageView";
import { Button } from "#screen/button";
import { PasswordField } from "#screen/fields/textKinds";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { logo } from "./logo";

/** Which of the certificates on the device is the user's, and what opens it. */
@published("Quovane.view.CertificatePage", { type: "certificatepageview" })
export class CertificatePageView extends options(BasePageView, {
  id: "CertificatePage",
  cls: ["qv-sign-in-page", "qv-sign-in-step"],
  scrollable: "vertical",
}) {
  override initialize(): void {
    super.initialize();
    const title = text("Sys.CertificatePage.Title");
    this.setConfig({ navigationPanel: { backButton: true, showMenuOnSwipe: false, title } });
    const [file, password] = [text("Sys.CertificatePage.CertificateFile"), text("Sys.CertificatePage.Password")];
    this.add([
      logo(),
      ColumnSet.create({
        items: [
          ComboBox.create({
            id: "CertificatePage_file",
            modelName: "Quovane.model.CertificatePageFile",
            displayField: "Path",
            valueField: "Id",
            label: file,
            placeHolder: file,
          }),
          PasswordField.create({
            id: "CertificatePage_password",
            label: password,
            placeHolder: password,
            enterKey: "go",
          }),
        ],
      }),
      Button.create({
        id: "CertificatePage_installButton",
        cls: "x-button-primary",
        text: text("Sys.CertificatePage.InstallButton.Label"),
      }),
    ]);
  }
}
