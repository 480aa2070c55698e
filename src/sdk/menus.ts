/*
 * Adds and removes entries of two collections in applicationConfig, keyed by the name of the
 * entry, so that removal needs nothing but that name.
 */
import { applicationConfig, type MenuAction } from "#structure/applicationConfig";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";

/** Says what the main menu and the settings page offer besides sections. */
class Menus extends Base {
  addMenuAction(config: MenuAction): void {
    applicationConfig.menuActions.add(config.name, config);
  }

  removeMenuAction(name: string): void {
    applicationConfig.menuActions.removeAtKey(name);
  }

  addSettingsAction(config: MenuAction): void {
    applicationConfig.settingsActions.add(config.name, config);
  }

  removeSettingsAction(name: string): void {
    applicationConfig.settingsActions.removeAtKey(name);
  }
}

/**
 * The registered name ends in Application, unlike that of the class.
 */
export const menus = singleton(Menus, "Quovane.sdk.Application");
