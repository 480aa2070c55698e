// The application's vocabulary: every table of named values under its short name, with the type of its values.
export * from "./data";
export { enumeration, hasMember, named, nameOf, type OneOf, valueAt, valueNamed } from "./enumeration";
export * from "./pages";
export * from "./queries";
export * from "./runtime";
export * from "./server";
export * from "./synchronization";
