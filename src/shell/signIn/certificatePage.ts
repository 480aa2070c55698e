import type { ComboBox } from "#controls/fields/comboBox";
import { busyMask } from "#controls/masks/busyMask";
import { messageBox } from "#controls/messages/messageBox";
import type { Exception } from "#core/failures/exception";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { genGuid } from "#core/values/guid";
import { KeyCodes } from "#core/vocabulary/enums";
import { builtInModels } from "#data/models/systemModels";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { ClientCertificateManager } from "#device/facades/clientCertificateManager";
import { nativeUtils } from "#device/facades/nativeUtils";
import { BasePage } from "#pages/base/basePage";
import type { BasePageView } from "#pages/base/basePageView";
import type { Button } from "#screen/button";
import type { Field } from "#screen/fields/field";
import type { TextField } from "#screen/fields/textField";
import { hears, reference, references } from "#screen/references";
import { isSilence, promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { Store } from "#toolkit/records/store";
import type { CertificatePageView } from "./certificatePageView";

const model = builtInModels["Quovane.model.CertificatePageFile"];

/** The phone goes on presenting the certificate before for so long. */
const changeTime = 60_000;

/** Gives the device the user's certificate, and raises "certificateinstalled": whoever opened the page then signs in. */
@published("Quovane.controller.CertificatePage")
@hears({
  file: { change: "onFileChange" },
  password: { change: "onPasswordChange", keyup: "onPasswordKeyUp" },
  installButton: { tap: "onInstallTap" },
})
export class CertificatePage extends references(BasePage, {
  view: reference<CertificatePageView>("#CertificatePage"),
  file: reference<ComboBox>("#CertificatePage_file"),
  password: reference<TextField>("#CertificatePage_password"),
  installButton: reference<Button>("#CertificatePage_installButton"),
}) {
  override initializeView(view: BasePageView): void {
    super.initializeView(view);
    this.getPassword()?.setConfig({ value: currentUserInfo.clientCertificatePassword });
    void this.loadFiles();
  }

  /** Offers the certificates on the device; the only one needn't be chosen. */
  private async loadFiles(): Promise<void> {
    busyMask.show();
    try {
      const names = await promised<string[]>((answers) => nativeUtils.getCertificatePaths(answers));
      const files = names.map((Path) => model.create({ Id: genGuid(), Path }));
      model.Store = Store.create({ model, data: files });
      const stored = files.find((file) => file.get("Path") === currentUserInfo.clientCertificateFilePath);
      const field = this.getFile();
      if (!stored && files.length === 1) field?.setConfig({ disabled: true, readOnly: true });
      const chosen = stored ?? (files.length === 1 ? files[0] : undefined);
      if (chosen) field?.setValue(chosen);
    } catch (exception) {
      if (isSilence(exception)) throw exception;
      messageBox.showException(exception as Exception);
    } finally {
      busyMask.hide();
    }
  }

  /** The password belongs to the file before. */
  onFileChange(_field: ComboBox, _record: unknown, before: unknown): void {
    this.validateFile();
    if (before) this.getPassword()?.setValue(null);
  }

  onPasswordChange(): void {
    this.validatePassword();
  }

  onPasswordKeyUp(_field: TextField, event: KeyboardEvent): void {
    if (event.keyCode === KeyCodes.Enter) this.onInstallTap();
  }

  private validateFile(): boolean {
    return validate(this.getFile(), Boolean(this.getFile()?.getRecord()));
  }

  private validatePassword(): boolean {
    return validate(this.getPassword(), Boolean(this.getPassword()?.getValue()));
  }

  /** Once for a hasty finger: each installation signs the user in. */
  onInstallTap(): void {
    if (this.getInstallButton()?.disabled) return;
    const areValid = [this.validateFile(), this.validatePassword()];
    if (areValid.includes(false)) return;
    const [path] = [this.getFile()?.getRecord() ?? []].flat().map((file) => String(file.get("Path")));
    void this.install(path ?? "", String(this.getPassword()?.getValue()));
  }

  private async install(filePath: string, password: string): Promise<void> {
    this.getInstallButton()?.setConfig({ disabled: true });
    try {
      await this.removeFormer();
      await promised<void>((answers) => ClientCertificateManager.install({ filePath, password, ...answers }));
      await this.keep(filePath, password);
      const used = await promised<string>((answers) => ClientCertificateManager.getInstalledCertificatePath(answers));
      if (used && used !== filePath) await awaitChange();
    } catch (exception) {
      if (isSilence(exception)) throw exception;
      messageBox.showException(exception as Exception);
      return;
    } finally {
      this.getInstallButton()?.setConfig({ disabled: false });
    }
    this.fire("certificateinstalled", this);
  }

  /** One that can't be removed keeps nobody from using another. */
  private async removeFormer(): Promise<void> {
    const { clientCertificateFilePath: filePath, clientCertificatePassword: password } = currentUserInfo;
    if (!filePath || !password) return;
    const goOn = () => {};
    await promised<void>((answers) => ClientCertificateManager.remove({ filePath, password, ...answers })).catch(goOn);
    await this.keep("", "").catch(goOn);
  }

  private async keep(ClientCertificateFilePath: string, ClientCertificatePassword: string): Promise<void> {
    currentUserInfo.clientCertificateFilePath = ClientCertificateFilePath;
    currentUserInfo.clientCertificatePassword = ClientCertificatePassword;
    const data = { ClientCertificateFilePath, ClientCertificatePassword };
    await promised((answers) => mobileSettingsManager.save({ data, ...answers }));
  }
}

function validate(field: Field | undefined, isValid: boolean): boolean {
  field?.setIsValid(isValid, text("Sys.RequirementRule.message"));
  return isValid;
}

async function awaitChange(): Promise<void> {
  const box = messageBox.showLockMessage(text("Sys.Certificate.PendingChangesMessage"));
  const { message } = box;
  await new Promise<void>((done) => environment.setTimeout(done, changeTime));
  // Another message may have taken its place.
  if (box.message === message) box.hide();
}
