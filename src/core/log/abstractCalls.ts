import { createException } from "#core/failures/exceptions";
import { abstractFn, onAbstractCall } from "#toolkit/classes/define";
import { classNameOf, namespace } from "#toolkit/classes/registry";
import { logger } from "./logger";

onAbstractCall((object, methodName) => {
  logger.error(createException("Quovane.NotImplementedException", { className: classNameOf(object), methodName }));
});
namespace("Quovane.util").abstractFn = abstractFn;
