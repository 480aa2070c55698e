import { isNativeError } from "node:util/types";

// A file's tests have globals of their own, and what Node's functions throw is made with others: it is an error, too.
const { [Symbol.hasInstance]: isMadeBy } = Function.prototype;
Object.defineProperty(Error, Symbol.hasInstance, {
  value(this: typeof Error, thing: unknown) {
    return isMadeBy.call(this, thing) || (this === Error && isNativeError(thing));
  },
});
