/*
 * Checks in a running gallery page what view fields show, when they hide and what a tap or swipe
 * sets off. Scripts go to the page as text through run, and their handlers write what they notice
 * into the global list heard, which the tests read back after their taps. Handlers therefore have
 * to be in place before the first touch. The swipe tests also measure where the row stands, once
 * as the finger lifts and once when all has come to rest.
 */
import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { drag } from "./touch";

let page: Page;
openGalleryEach("viewFields", async (opened) => {
  page = opened;
  // Assignments without a declaration make heard and find globals of the page, so later scripts
  // can use them. The closing 0 makes a plain number the script's answer instead of the function
  // assigned just before it.
  await run("heard = []; find = (id) => Quovane.ComponentRegistry.get(id); 0");
});
/**
 * The script has to be one expression, hence the functions called on the spot in the tests; what
 * it answers must survive the way from the page to the test.
 */
const run = (script: string): Promise<any> => page.evaluate(script);

describe("a view field", () => {
  test("shows a record's text as text, and markup without what acts", async () => {
    // The inner quotes are part of the value, as it is pasted into the scripts below as a string
    // literal.
    const evil = `"<img src=x onerror=alert(1)> R&D"`;
    const shown = await run(`(() => {
      const show = (config, value = ${evil}) => {
        const field = new Quovane.ViewField({ type: 0, ...config }).setValue(value);
        return [field.getDisplayValue(), field.element.dom.querySelector(".x-viewfield-label").innerHTML];
      };
      return [
        show({}),
        show({ displayColumn: "Name", displayValue: ${evil} }, 1),
        show({ htmlEncode: false }, "<b onclick='x()'>Fat</b><script>x()</script><a href='javascript:x()'>link</a>"),
      ];
    })()`);
    // Reading innerHTML turns text back into markup, so angle brackets and the ampersand appear
    // escaped when the label holds them as text. A display value of the record's own is answered
    // raw, yet its label is escaped all the same. With htmlEncode off, tags stay, but the script,
    // the onclick and the javascript address are gone.
    const encoded = "&lt;img src=x onerror=alert(1)&gt; R&amp;D";
    expect(shown).toEqual([
      [encoded, encoded],
      ["<img src=x onerror=alert(1)> R&D", encoded],
      [expect.any(String), "<b>Fat</b><a>link</a>"],
    ]);
  });

  test("goes with its value, and so do its frame and, with the last field, its set", async () => {
    // The second decorator of the set serves as the other field, which takes for granted that the
    // swiped frame is the first. Each call of states answers frame, other and set, in this order.
    const hidden = await run(`(() => {
      const frame = find("swiped");
      const set = frame.parent;
      const [, other] = set.getItems().filter((item) => item.isDecorator);
      const states = () => [frame.isHidden(), other.isHidden(), set.isHidden()];
      frame.component.setValue("");
      const one = states();
      other.component.setValue(null);
      const none = states();
      frame.component.setValue("1");
      const empty = new Quovane.ViewField().setValue(null);
      return [one, none, states(), frame.component.isHidden(), empty.isHidden()];
    })()`);
    // An empty string and null both count as no value. Emptying the first field hides its frame
    // alone, emptying the second hides the set too, and filling the first again brings back its
    // frame and the set, but not the other.
    expect(hidden).toEqual([[true, false, false], [true, true, true], [false, true, false], false, true]);
  });

  test("does with its value what suits it, by a tap on the value or beside it", async () => {
    await run(`(() => {
      Quovane.util.openUrl = (address) => heard.push(address);
      Quovane.util.getMapPrefix = () => "geo:";
      Quovane.EmailManager.Manager = { sendEmail: ({ to }) => heard.push("to " + to) };
      Quovane.Maps.Manager = { buildRoute: ({ address, success }) => { heard.push("route to " + address); success(); } };
      Quovane.Connection.isConnected = (callback) => callback(true);
      for (const id of ["phone", "file", "swiped"])
        for (const event of ["viewfieldtap", "filepreview"])
          find(id).on(event, (field) => heard.push(event + " " + field.getValue()));
      find("panel").on("preview", (id) => heard.push("preview " + id));
    })()`);
    for (const name of ["+49 721 55512", "andrea@lindqvist.example", "lindqvist.example", /^Kaiserstra/]) {
      await page.getByRole("button", { name, exact: true }).tap();
    }
    // A finger that is impatient calls once.
    const call = page.locator("#phone").getByRole("button", { name: "Call" });
    // Both taps together may add just one entry: the second phone entry in the expected list. The
    // first comes from the tap on the number itself in the loop above.
    await call.tap();
    await call.tap();
    await page.getByRole("button", { name: /^Current location/ }).tap();
    // Enter on the file has to do what a tap does, and is heard twice: as a tap on the field, then
    // as a preview.
    await page.getByText("Frame contract 2027.pdf").press("Enter");
    await page.getByText("Nordwind Logistics").tap();
    await page.getByText("+49 721 55513").tap();
    const address = "Karlsruhe Kaiserstraße 14, entrance through the courtyard";
    expect(await run("heard")).toEqual([
      "viewfieldtap +49 721 55512",
      "to andrea@lindqvist.example",
      "http://lindqvist.example",
      `geo:${encodeURIComponent(address)}`,
      "viewfieldtap +49 721 55512",
      `route to ${address}`,
      "viewfieldtap Frame contract 2027.pdf",
      "filepreview Frame contract 2027.pdf",
      "preview aaaaaaaa-0000-4000-8000-000000000000",
      "viewfieldtap +49 721 55513",
    ]);
  });

  test("tells by another column what its value is", async () => {
    // The type column is changed before each setValue, so one field has to turn from one type into
    // the next without keeping buttons or class names of the type before.
    const types = await run(`(() => {
      const record = find("account").getValue();
      const field = new Quovane.ViewField({ record, viewType: { typeColumn: "City" } });
      return [Quovane.GUID.WorkPhone, Quovane.GUID.Email, Quovane.GUID.OtherPhone].map((kind) => {
        record.set("City", kind);
        field.setValue("1");
        const { dom } = field.element;
        return [field.getViewType(), dom.querySelectorAll("button").length, dom.className.match(/viewfield-\\w+/g).join()];
      });
    })()`);
    expect(types).toEqual([
      ["phone", 1, "viewfield-phone"],
      ["email", 1, "viewfield-email"],
      ["normal", 0, "viewfield-normal"],
    ]);
  });

  test("names no record that isn't on the device, and does nothing with it", async () => {
    // The mark is set on a clone, which then replaces the field's value; the record that the field
    // held before stays unmarked.
    await run(`(() => {
      const account = find("account").getValue().clone();
      account.setIsNotSync(true);
      find("account").setValue(account);
      find("panel").on("preview", () => heard.push("preview"));
    })()`);
    await page.getByText("<Not loaded>").tap();
    expect(await run("heard")).toEqual([]);
  });
});

// The numbers are the finger's way to the left, the row's offset as the finger lifts, and its
// offset at rest. The row trails the finger by 30 pixels: 100 gives -70 and 150 gives -120, while
// 20 gives no movement. From -70 it returns to 0, from -120 it settles at -100.
test.each([
  ["20 pixels move nothing", 20, 0, 0],
  ["100 pixels spring back", 100, -70, 0],
  ["150 pixels leave it open", 150, -120, -100],
  ["the other way springs back", -60, 30, 0],
])("a row swiped aside: %s", async (_title, distance, during, after) => {
  const box = await page.locator("#swiped").boundingBox();
  await page.locator("#swiped").scrollIntoViewIfNeeded();
  // Measured again after scrolling, since the drag needs the place where the row is now; the
  // earlier box only helps out when this one is null.
  const { y } = (await page.locator("#swiped").boundingBox()) ?? { y: box?.y ?? 0 };
  await run(`(() => {
    const row = find("swiped");
    const at = () => Math.round(new DOMMatrix(getComputedStyle(row.component.element.dom).transform).m41);
    row.component.element.on("touchend", () => heard.push(at()));
    row.on("actionbuttontap", (_, button, field) => heard.push(field.getValue()));
    row.on("viewfieldtap", () => heard.push("tap"));
    readPlace = at;
  })()`);
  // For a distance of 150 the finger passes 200, 185, 125 and 50; for -60 it goes right, from 200
  // to 260.
  const places = [0, 0.1, 0.5, 1].map((part) => [200 - distance * part, y + 20] as const);
  await drag(page, ...places);
  await page.evaluate(() => stage.settle());
  // Heard may hold the offset at touchend and nothing more, so a swipe that also counted as a tap
  // would fail here.
  expect([...(await run("heard")), await run("readPlace()")]).toEqual([during, after]);
  // Behind a row that is at its place nothing shines through.
  const actions = page.locator("#swiped .x-draggable-actions-container");
  expect(await actions.evaluate((element) => getComputedStyle(element).opacity)).toBe(after === 0 ? "0" : "1");
  if (after === 0) return;
  await page.getByRole("button", { name: "Edit" }).first().tap();
  expect((await run("heard")).at(-1)).toBe("+49 721 55513");
});
