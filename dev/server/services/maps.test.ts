/*
 * Asks a running server for places and pins over the network, without signing in, and checks what
 * comes back. Both tests share one server, so a control that one switches on must be switched off
 * again.
 */
import { afterAll, expect, test } from "vitest";
import { startServer } from "../servers";

const started = await startServer();
afterAll(() => started.close());

const ask = async (path: string, query: Record<string, string>) => {
  const answer = await fetch(`${started.address}${path}?${new URLSearchParams(query)}`);
  return { status: answer.status, type: answer.headers.get("content-type"), text: await answer.text() };
};

test("maps find the company's addresses by their towns, and no others, also while the business server is down", async () => {
  const places = async (address: string) => JSON.parse((await ask("maps/places", { address })).text);
  started.server.controls.unavailable({ on: true });
  const [[latitude, longitude]] = await places("17 London Road, BS1 4DN Bristol, United Kingdom");
  // With a precision of 1, closeTo allows a difference below 0.05 degrees.
  expect([latitude, longitude]).toEqual([expect.closeTo(51.455, 1), expect.closeTo(-2.597, 1)]);
  expect(await places("17 London Road, BS1 4DN Bristol, United Kingdom")).toEqual([[latitude, longitude]]);
  expect(await places("Behind the boathouse, ask for Pat")).toEqual([]);
  started.server.controls.unavailable({ on: false });
});

test("a pin shows its letter and colour, and nothing else that is asked for", async () => {
  const { type, text } = await ask("chart", { chst: "d_map_pin_letter", chld: "12|8ecb60|000000" });
  // The parts of chld are letter, colour and a third that the drawing doesn't use.
  expect([type, text]).toEqual(["image/svg+xml", expect.stringMatching(/fill="#8ecb60".*>12</s)]);
  // Neither part passes its pattern here, so the pin has no text and the default colour.
  expect((await ask("chart", { chld: '<a>|"><script>' })).text).not.toMatch(/<a>|<script>/);
});
