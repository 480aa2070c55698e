import { createServer } from "node:http";
import { expect, test } from "vitest";
import { currentUserInfo } from "#core/user/currentUserInfo";
import type { BaseModelClass } from "#data/models/baseModel";
import { DataOperation } from "#data/proxies/dataOperation";
import { QueryConfig } from "#data/queries/queryConfig";
import { ODataProxy } from "#remote/entityData/odataProxy";
import { environment, replaceEnvironment } from "#toolkit/environment";
import { company } from "../dev/server/company";
import { connectServer, defineServerModels } from "../tests/businessServer";
import { listen } from "../tests/listen";
import { median } from "./quantiles";

const pages = 100;
const pageSize = 100;
const rounds = 9;

/** The demo company with its contacts several times, until there are enough. */
const crowded = {
  ...company,
  rows: (options: Parameters<typeof company.rows>[0]) =>
    Array.from(company.rows(options), ([model, rows]) => {
      if (model !== "Contact") return [model, rows] as const;
      const copies = Array.from({ length: pages * pageSize }, (_, index) => {
        const row = rows[index % rows.length] as (typeof rows)[number];
        return index < rows.length ? row : { ...row, Id: String(index).padStart(8, "0") + row.Id.slice(8) };
      });
      return [model, copies] as const;
    }),
};

test("reading 10,000 contacts in pages of 100", async () => {
  const Contact = defineServerModels(company.models)["Contact"] as BaseModelClass;
  const business = await connectServer({ company: crowded });

  const readAll = async () => {
    let count = 0;
    const proxy = ODataProxy.create({ model: Contact });
    for (let page = 1; page <= pages; page++) {
      const paging = { page, start: (page - 1) * pageSize, limit: pageSize };
      const queryConfig = QueryConfig.create({ modelName: "Contact" });
      const operation = DataOperation.create({ action: "read", model: Contact, queryConfig, ...paging });
      await new Promise((done) => proxy.read(operation, done));
      count += operation.records.length;
    }
    return count;
  };

  /** What the server answers, kept: from here on nobody waits for a database. */
  const answers = new Map<string, string>();
  const { fetch } = environment;
  const restore = replaceEnvironment({
    fetch: async (address, request) => {
      const answer = await fetch(address, request);
      answers.set(new URL(address).pathname + new URL(address).search, await answer.clone().text());
      return answer;
    },
  });
  expect(await readAll()).toBe(pages * pageSize);
  restore();
  const replaying = createServer((request, response) => {
    response.writeHead(200, { "content-type": "application/json" }).end(answers.get(request.url ?? ""));
  });
  const address = await listen(replaying);
  currentUserInfo.serverUrl = `${address}/`;
  const readPlainly = async () => {
    let count = 0;
    for (const path of answers.keys())
      count += JSON.parse(await (await globalThis.fetch(address + path)).text()).d.results.length;
    return count;
  };

  const times: Record<"own" | "plain", number[]> = { own: [], plain: [] };
  for (let round = -2; round < rounds; round++) {
    for (const [name, read] of [
      ["own", readAll],
      ["plain", readPlainly],
    ] as const) {
      const started = performance.now();
      expect(await read()).toBe(pages * pageSize);
      if (round >= 0) times[name].push(performance.now() - started);
    }
  }
  const [own, plain] = [median(times.own), median(times.plain)];
  console.log(
    `10,000 contacts of ${Contact.getColumnNames().length} columns read in pages: ${own.toFixed(0)} ms; fetched and parsed plainly: ${plain.toFixed(0)} ms; ` +
      `${(own / plain).toFixed(2)} times (goal: at most 2)`,
  );
  expect(own / plain).toBeLessThan(4);
  await business.close();
  replaying.close();
});
