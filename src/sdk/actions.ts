import type { NamedModel } from "#core/services/applicationConfig";
import { images } from "#remote/files/images";
import { applicationConfig } from "#structure/applicationConfig";
import type { ActionSettings } from "#structure/pageSettings";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { isEmpty } from "#toolkit/objects";

/** The picture itself in place of an icon's name. */
function prepare<T extends Partial<ActionSettings>>(given: T): T {
  const { icon } = given;
  if (!icon) return given;
  const id = typeof icon === "object" ? icon.ImageId : undefined;
  return { ...given, icon: id ? images.getBase64ImageUrlByImageId(id) : icon, iconCls: "x-icon-custom" };
}

/** Says what can be done with the records of a model, in lists and on record pages. */
class Actions extends Base {
  /** Preview pages offer it unless it says otherwise, other pages only when it says so. */
  add(model: NamedModel, actionConfig: ActionSettings): void {
    const { isVisibleInPreview } = actionConfig;
    const action = { ...prepare(actionConfig), isVisibleInPreview: isEmpty(isVisibleInPreview) || isVisibleInPreview };
    applicationConfig.getModelConfig(model).actions.add(action);
  }

  remove(model: NamedModel, actionName: string): void {
    applicationConfig.getModelConfig(model).actions.remove(actionName);
  }

  configure(model: NamedModel, actionName: string, actionConfig: Partial<ActionSettings>): void {
    applicationConfig.getModelConfig(model).actions.configure(actionName, prepare(actionConfig));
  }

  setOrder(model: NamedModel, orderConfig: Readonly<Record<string, number>>): void {
    applicationConfig.getModelConfig(model).actions.setOrder(orderConfig);
  }

  get(model: NamedModel): KeyedCollection<ActionSettings> {
    return applicationConfig.getModelConfig(model).actions.getCollection();
  }
}

export const actions = singleton(Actions, "Quovane.sdk.Actions");
