/*
 * Checks which servers are offered for a typed text, in which order, and whether the list is worth
 * showing.
 */
import { expect, test } from "vitest";
import { isWorthShowing, suggestServers } from "./recentServers";

/**
 * The third address differs from cloud("sales") only in its capital letter, so "sales" offers
 * both: just exact repeats are dropped.
 */
const recent = ["https://crm.nordwind.example/", "http://10.0.0.7:8080/", "https://Sales.example.com/"];
const cloud = (name: string) => `https://${name}.example.com/`;

test.each([
  { typed: "", expected: recent },
  { typed: "sales", expected: [cloud("sales"), recent[2]] },
  { typed: "HTTPS://nordwind", expected: [cloud("nordwind")] },
  { typed: "crm.", expected: [recent[0]] },
  { typed: "nobody.example", expected: [] },
  { typed: "https://sales.example.com/", expected: [recent[2]], isHidden: true },
])("for '$typed' these servers are offered: $expected", ({ typed, expected, isHidden = expected.length === 0 }) => {
  const servers = suggestServers(typed, recent);
  expect([servers, isWorthShowing(servers, typed)]).toEqual([expected, !isHidden]);
});
