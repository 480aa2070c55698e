/*
 * Loads everything for its side effects, then starts "LoginPage".
 */
import "../src/everything";
import { startEntryPage } from "../src/shell/entryPages";

startEntryPage("LoginPage");
