// Whoever looks for the way out in the settings finds it there, too.

Quovane.sdk.Application.addSettingsAction({
  name: "SignOut",
  caption: "Sys.MainPageView.items.logout",
  position: 1,
  actionClassName: "Quovane.LogoutMenuAction",
});
