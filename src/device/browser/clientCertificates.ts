import { define } from "#toolkit/classes/define";
import { succeed } from "./fixedAnswers";

/** A browser has certificates of its own, which the user chooses there. */
define("Quovane.nativeApi.WebKitClientCertificateManager", {
  singleton: true,
  install: succeed(),
  remove: succeed(),
  getInstalledCertificatePath: succeed(""),
});
