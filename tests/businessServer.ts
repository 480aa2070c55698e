/*
 * Connects the client in this script context to a freshly started server, and turns the server's
 * models into client classes. Connecting replaces parts of the shared environment and fills the
 * shared user info, so only one connection should be in use at a time, and close has to be called
 * to put the environment back.
 */
import { currentUserInfo } from "#core/user/currentUserInfo";
import { type ColumnType, ColumnTypes } from "#core/vocabulary/enums";
import type { BaseModelClass } from "#data/models/baseModel";
import { defineModel } from "#data/models/modelFactory";
import { type CookieManager, cookie } from "#device/facades/signInServices";
import { loginManager } from "#remote/signIn/loginManager";
import { promised } from "#toolkit/answer";
import { find } from "#toolkit/classes/registry";
import { environment, replaceEnvironment } from "#toolkit/environment";
import type { ServerOptions } from "../dev/server/server";
import { startServer } from "../dev/server/servers";
import type { Model } from "../dev/server/store/model";
import { Models } from "../dev/server/store/models";
import "#device/browser/cookieManager";

/** Starts a business server and signs the client of this very script context in, with cookies as a browser keeps them. */
export async function connectServer(options: Partial<ServerOptions> = {}, login = "ann") {
  const started = await startServer(options);
  const cookies = new Map<string, string>();
  const keep = (text: string) => {
    // Takes the leading pair and drops attributes: "a=1; Path=/" stores 1 under a. An empty value
    // removes the cookie.
    const [, name = "", value] = /^(\w+)=([^;]*)/.exec(text) ?? [];
    if (value) cookies.set(name, value);
    else cookies.delete(name);
  };
  const join = () => Array.from(cookies, ([name, value]) => `${name}=${value}`).join("; ");
  // Held from before the replacement, so that the wrapper below ends in the earlier fetch and not
  // in itself.
  const { fetch } = environment;
  const restore = replaceEnvironment({
    get cookies() {
      return join();
    },
    set cookies(text) {
      keep(text);
    },
    // Requests to other addresses pass unchanged. For the server's own, the jar's cookies replace
    // any cookie header, and cookies in the answer are kept before the caller sees it.
    fetch: async (address, request) => {
      if (!address.startsWith(started.address)) return fetch(address, request);
      const headers = new Headers(request?.headers);
      headers.set("cookie", join());
      const answer = await fetch(address, { ...request, headers });
      answer.headers.getSetCookie().forEach(keep);
      return answer;
    },
  });
  cookie.Manager = find<CookieManager>("Quovane.WebKitCookieManager");
  const password = started.server.passwords.get(login) ?? "";
  // Login takes no name or password as arguments, so these have to be in place before signIn runs.
  Object.assign(currentUserInfo, { serverUrl: started.address, login, password });
  const signIn = () => promised<void>((answers) => loginManager.login({ authOnly: true, ...answers }));
  await signIn();
  return {
    ...started,
    signIn,
    async close() {
      restore();
      await started.close();
    },
  };
}

/** The client's classes of a server's models. */
export function defineServerModels(models: readonly Model[]): Record<string, BaseModelClass> {
  const known = new Models(models);
  const classes = Array.from(known, ({ name, columns, ...model }) => {
    // Columns without a reference get null as their model name; the type is translated by its
    // name, not by its number.
    const described = columns.map((column) => ({
      name: known.nameOf(name, column),
      columnType: ColumnTypes[column.type] as ColumnType,
      modelName: column.referenceSchemaName ?? null,
    }));
    const { primaryColumnName, primaryDisplayColumnName, useRecordDeactivation } = model;
    const names = { name, primaryColumnName, primaryDisplayColumnName };
    return [name, defineModel({ ...names, useRecordDeactivation, columns: described })];
  });
  return Object.fromEntries(classes);
}
