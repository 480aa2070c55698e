/** Routes by name, with the methods that are called on the object that takes them. */
export const coreRoutes = {
  record: { handlers: { load: "loadModelPage", reload: "reloadModelPage", unload: "unloadLastPage" } },
  page: { handlers: { load: "loadPage", reload: "reloadPage", unload: "unloadLastPage" } },
  /** Lies below a first page that leads back to the menu. */
  start: { handlers: { reload: "returnToStart" } },
  basepage: { handlers: { load: "setBasePage", reload: "resetBasePage" } },
  /** Popups, which show and hide themselves. */
  container: { handlers: { load: "baseShow", reload: "baseShow", unload: "baseHide" }, ignoreBackDefault: true },
  menu: { handlers: { load: "openMenu", unload: "closeMenu" }, ignoreBackDefault: true },
} as const;
