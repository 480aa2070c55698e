import { ComboBox } from "#controls/fields/comboBox";
import { ToggleField } from "#controls/fields/toggle";
import { ColumnSet } from "#controls/record/columnSet";
import { letPress } from "#controls/record/pressing";
import { formatByColumnType } from "#core/dates/formats";
import { type TextKey, text } from "#core/texts/texts";
import { systemSettings } from "#core/values/systemSettings";
import { ColumnTypes } from "#core/vocabulary/enums";
import type { AbstractAction } from "#pages/actions/action";
import { BasePageView } from "#pages/base/basePageView";
import { Button } from "#screen/button";
import type { Component } from "#screen/component";
import { Container } from "#screen/container";
import { TextField } from "#screen/fields/textField";
import { Label } from "#screen/label";
import type { Made } from "#screen/make";
import { LoadMask } from "#screen/masks/loadMask";
import { node, nodeFromMarkup } from "#screen/nodes";
import { applicationConfig, type MenuAction } from "#structure/applicationConfig";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { createByName } from "#toolkit/classes/registry";

/** What the signed-in user can see and do about the application itself. */
@published("Quovane.view.SettingsPage", { type: "settingspageview" })
export class SettingsPageView extends options(BasePageView, {
  id: "SettingsPage",
  cls: "x-settings-page",
  scrollable: true,
}) {
  private spinner: HTMLElement | null = null;

  override initialize(): void {
    super.initialize();
    this.navigationPanel?.setConfig({ title: text("Sys.MobileSettingsPage.Title"), menuButton: true });
    const server = TextField.create({
      id: "SettingsPage_server",
      label: text("Sys.MobileSettingsPage.Server"),
      disabled: true,
    });
    this.add([
      ColumnSet.create({ id: "SettingsPage_primaryColumnSet", items: [server] }),
      this.createAdditionalColumnSet(),
      ColumnSet.create({ id: "SettingsPage_SyncSettingsColumnSet", items: [this.createSyncLogLink()] }),
      Container.create({ id: "SettingsPageButtons", layout: { type: "vbox" }, items: this.createButtons() }),
      Label.create({ id: "SettingsPage_version", cls: "x-settings-version" }),
    ]);
    this.initializeActions();
  }

  private createAdditionalColumnSet(): ColumnSet {
    const items = [
      ComboBox.create({
        id: "SettingsPage_workplaceCombobox",
        label: text("Sys.MobileSettingsPage.Workplace.Label"),
        modelName: "SysMobileWorkplace",
        defaultPickerConfig: { toolbar: { clearButton: false } },
        hidden: true,
      }),
      this.createLink({
        id: "SettingsPage_CallerIdLabel",
        cls: "qv-settings-callerid-label",
        text: text("Sys.MobileSettingsPage.CallerId.Title"),
        hidden: true,
      }),
      ToggleField.create({
        id: "SettingsPage_restrictBackgroundMobileDataToggle",
        label: text("Sys.MobileSettingsPage.RestrictBackgroundMobileData.Label"),
        labelWrap: true,
        hidden: true,
      }),
    ];
    return ColumnSet.create({
      id: "SettingsPage_additionalSettingsColumnSet",
      cls: "qv-additional-settings",
      title: text("Sys.MobileSettingsPage.AdditionalSettings.Label"),
      items,
    });
  }

  private createSyncLogLink(): Container {
    const link = Container.create({
      id: "SettingsPage_syncLogPageContainer",
      cls: "qv-settings-link",
      hidden: true,
      items: [
        Label.create({ id: "SettingsPage_syncLogPageButton", text: text("Sys.MobileSettingsPage.SyncLogPage.Label") }),
        Label.create({ id: "SettingsPage_lastSyncDate", cls: "qv-settings-note" }),
      ],
    });
    letPress(link.element, true);
    return link;
  }

  private createLink(config: Made<Label>): Label {
    const link = Label.create({ ...config, cls: `qv-settings-link ${config.cls}` });
    letPress(link.element, true);
    return link;
  }

  private createButtons(): Button[] {
    const button = (name: string, caption: string, config?: Made<Button>) =>
      Button.create({ id: `SettingsPage_${name}Button`, cls: "x-button-secondary", text: caption, ...config });
    const key = (name: string) => text(`Sys.MobileSettingsPage.${name}` as TextKey);
    return [
      button("sync", key("Save.Label"), { cls: "x-button-primary-blue" }),
      button("clearSqlDatabase", key("ClearDB.Label"), { cls: "x-button-secondary qv-button-danger" }),
      button("clearCookie", "Clear all cookies", { hidden: true }),
      button("sendUsageStatistics", key("SendUsageStatistics.Label"), { hidden: true }),
      button("sendLog", key("SendLog.Title")),
    ];
  }

  /** For modules: gives the control of that id a text of the user's language, through the setter named. */
  setCaption(id: string, setter: string, key: TextKey): void {
    const control = this.down(id) as unknown as Record<string, (caption: string) => void> | null;
    control?.[setter]?.(text(key));
  }

  getAdditionalColumnSet(): ColumnSet {
    return this.down("SettingsPage_additionalSettingsColumnSet") as ColumnSet;
  }

  // What the configuration adds

  initializeActions(): void {
    for (const action of applicationConfig.settingsActions.getRange()) {
      if (!action.actionClassName) continue;
      const link = this.createLink(this.getActionLabelConfig(action));
      link.element.on("tap", () => this.onActionTap(action));
      this.getAdditionalColumnSet().add(link);
    }
  }

  getActionLabelConfig({ id, caption }: MenuAction): Made<Label> {
    const config = { cls: "qv-settings-custom-action-label", text: text(caption as TextKey) };
    return id ? { ...config, id } : config;
  }

  onActionTap({ actionClassName = "", actionClassConfig }: MenuAction): void {
    createByName<AbstractAction>(actionClassName, actionClassConfig).execute();
  }

  // What changes

  updateLastSyncDate(date: Date | null): void {
    const label = this.down<Component>("SettingsPage_lastSyncDate");
    label?.setConfig({ text: text("Sys.MobileSettingsPage.LastSyncDate.Label", this.getLastSyncDateValue(date)) });
  }

  getLastSyncDateValue(date: Date | null): string {
    return formatByColumnType(date, ColumnTypes.datetime) ?? "";
  }

  /** Shows on the synchronization button that one goes on in the background. */
  setLoadingSpinner(isLoading: boolean): void {
    if (!systemSettings.getBooleanValue("RunMobileSyncInService") || isLoading === Boolean(this.spinner)) return;
    this.spinner?.remove();
    this.spinner = isLoading
      ? node("span", "x-loading-spinner-outer", nodeFromMarkup(LoadMask.SpinnerWhiteHtml))
      : null;
    if (this.spinner) this.down<Button>("SettingsPage_syncButton")?.element.append(this.spinner);
  }
}
