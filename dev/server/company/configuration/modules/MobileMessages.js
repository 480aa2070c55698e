// A message or link names a record: tapping it opens that record.

Quovane.define("Quovane.configuration.PushReceiver", {
  extend: "Quovane.BasePushNotificationReceiver",
  onTap({ modelName, recordId }) {
    // Some only tell something.
    if (recordId) Quovane.util.openPreviewPage(modelName, { recordId, isStartRecord: true });
  },
});
Quovane.PushNotification.setDefaultReceiver("Quovane.configuration.PushReceiver");

Quovane.define("Quovane.configuration.LinkReceiver", {
  extend: "Quovane.BaseDynamicLinkReceiver",
  openLink({ url }) {
    const [modelName, recordId] = new URL(url).pathname.split("/").slice(-2);
    Quovane.util.openPreviewPage(modelName, { recordId, isStartRecord: true });
  },
});
Quovane.DynamicLink.setReceiver("Quovane.configuration.LinkReceiver");
