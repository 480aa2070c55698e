import { published } from "#toolkit/classes/publish";
import { BasePageView } from "./basePageView";

/** A page that shows records of one model. */
@published("Quovane.view.BaseModelPage", { also: ["Quovane.view.BaseConfigurationPage"] })
export class BaseModelPageView extends BasePageView {
  override initialize(): void {
    super.initialize();
    this.addCls("x-configuration-page");
  }
}
