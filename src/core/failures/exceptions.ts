// The tree of exceptions. Each class answers to its published names, and `instanceof` narrows to its fields.
export * from "./classes/general";
export * from "./classes/local";
export * from "./classes/odata";
export * from "./classes/server";
export { createDefaultException, createException } from "./create";
export { createExceptionByError, Exception } from "./exception";
