import { logger } from "#core/log/logger";
import { findText } from "#core/texts/texts";
import type { BaseMenuAction } from "#pages/actions/menuActions";
import { images } from "#remote/files/images";
import { menus } from "#sdk/menus";
import { applicationConfig, type MenuAction } from "#structure/applicationConfig";
import type { ModuleEntry } from "#structure/manifest";
import { createByName, find } from "#toolkit/classes/registry";

/** An entry of the main menu: a section, or an action. */
export interface MenuItem {
  title: string;
  markerValue?: string | undefined;
  /** Of a section, which goes by the name of its model. */
  isModule?: boolean;
  modelName?: string;
  iconStyle?: string;
  /** Of an action. */
  name?: string;
  cls?: string | undefined;
  action?: BaseMenuAction;
  /** Of a page that has neither. */
  xtype?: string;
  controllerName?: string;
  viewXClass?: string;
}

menus.addMenuAction({
  name: "settings",
  caption: "Sys.MainPageView.items.settings",
  iconCls: "x-settings-icon",
  markerValue: "Settings",
  position: 0,
  actionClassName: "Quovane.PageMenuAction",
  actionClassConfig: {
    controllerName: "Quovane.controller.SettingsPage",
    viewXClass: "Quovane.view.SettingsPage",
  },
});
menus.addMenuAction({
  name: "logout",
  caption: "Sys.MainPageView.items.logout",
  iconCls: "x-logout-icon",
  position: 999,
  actionClassName: "Quovane.LogoutMenuAction",
});

/** The sections in the order of their groups, and the one to begin with. */
export function readSections(): { items: MenuItem[]; startPageName: string } {
  const groups = applicationConfig.getModuleGroupsConfig().getRange();
  const sections = groups.flatMap(({ modules }) => modules).filter(({ IsFlutterPage }) => !IsFlutterPage);
  const start = sections.findLast(({ isStartPage }) => isStartPage) ?? sections[0];
  return { items: sections.map(sectionItem), startPageName: start?.Model ?? "" };
}

function sectionItem({ Title = "", Model: modelName = "" }: ModuleEntry): MenuItem {
  const iconStyle = images.getModuleImageStyle(modelName);
  return { title: Title, modelName, isModule: true, iconStyle, markerValue: modelName };
}

/** The menu's actions in the order of their positions. The menu can do without one whose class is missing. */
export function readActions(): MenuItem[] {
  const { menuActions } = applicationConfig;
  menuActions.sort();
  return menuActions.getRange().filter(hasClass).map(actionItem);
}

function hasClass({ name, actionClassName }: MenuAction): boolean {
  if (!actionClassName) return false;
  const isThere = find(actionClassName) !== undefined;
  if (!isThere) logger.error(`The menu's action "${name}" has no class "${actionClassName}"`);
  return isThere;
}

function actionItem(config: MenuAction): MenuItem {
  const { name, caption = "", iconCls: cls, markerValue, actionClassName = "", actionClassConfig = {} } = config;
  const action = createByName<BaseMenuAction>(actionClassName, actionClassConfig);
  return { name, title: findText(caption) ?? caption, cls, markerValue, action };
}

/** The name by which an entry is found. */
export function nameOf({ name, xtype, modelName }: MenuItem): string {
  return name ?? xtype ?? modelName ?? "";
}
