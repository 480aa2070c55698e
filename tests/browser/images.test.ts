import type { Page } from "playwright-core";
import { beforeEach, describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";

let page: Page;
openGalleryEach("images", (opened) => {
  page = opened;
});

/**
 * The wrapping function lets a script use `return`. Names assigned without a declaration become
 * globals, which is how one script leaves values for the next.
 */
const run = (script: string): Promise<any> => page.evaluate(`(() => { ${script} })()`);
/**
 * Notes a record as the word "record", so that the list comes back from the page as plain values.
 */
const take = (id: string) =>
  run(`field = Quovane.ComponentRegistry.get("${id}"); changes = [];
    field.on("change", (f, value) => changes.push(value?.isModel ? "record" : value));`);

describe("a picture", () => {
  const shown = () =>
    run(`return field.element.hasCls("x-default-image") ? "default" : field.image.value.slice(0, 40);`);
  /** Has the camera answer with these, and notes the busy mask. */
  const answer = (call: string) =>
    run(`masks = [];
      for (const name of ["show", "hide"]) Quovane.Mask[name] = () => masks.push(name);
      Quovane.Camera.Manager = { captureFromCamera: (config) => { asked = config; config.${call}; } };`);

  beforeEach(() => take("none"));

  test("is taken, and can be removed while there is one", async () => {
    const clear = page.locator("#none .x-clear-button");
    expect([await shown(), await clear.isVisible()]).toEqual(["default", false]);
    // The path has a space in it, and the field must keep it unchanged.
    await answer(`success("a.jpg", "files/persistent/a b.jpg")`);
    await page.locator("#none .x-camera-button").tap();
    expect([await shown(), await run("return [masks, asked.size]")]).toEqual([
      "files/persistent/a b.jpg",
      [["show", "hide"], 256],
    ]);
    await clear.tap();
    expect([await shown(), await clear.isVisible()]).toEqual(["default", false]);
    await run("field.setValue('b.jpg')");
    expect(await clear.isVisible()).toBe(true);
    // Taking, removing and setting by script each announce one change, and removing announces
    // null.
    expect(await run("return changes")).toEqual(["files/persistent/a b.jpg", null, "b.jpg"]);
  });

  test.each([
    ["success()", []],
    // The page shows another record by then.
    [`success("a.jpg", "a.jpg", panel.record = { getId: () => "another" })`, []],
    ["failure(new Quovane.Exception({ message: 'broken' }))", ["broken"]],
  ])("stays when the camera answers %s", async (call, errors) => {
    await run(`errors = []; panel = new Quovane.Container();
      panel.on("fielderror", (error) => errors.push(error.getMessage()));
      Quovane.ControlUtils.getPanelFromField = () => panel;`);
    // The call runs only when the picture is asked for. So in the second case the panel gets its
    // other record between the question and the answer, and the picture is dropped without an
    // error.
    await answer(call);
    await page.locator("#none .x-camera-button").tap();
    expect(await run("panel.destroy(); return [masks, errors, changes]")).toEqual([["show", "hide"], errors, []]);
  });

  test("that couldn't be fetched comes when there is a connection again", async () => {
    let isLost = true;
    const asked: boolean[] = [];
    await page.route("**/far.png", (route) => {
      asked.push(isLost);
      // The flag is read on each request, so the same route fails at first and answers later. That
      // answer has no content: only the second request and the kept address are checked.
      return isLost ? route.abort() : route.fulfill({ contentType: "image/png", body: "" });
    });
    await run("field.setValue('http://far.example/far.png')");
    await expect.poll(() => asked).toEqual([true]);
    isLost = false;
    await run("document.dispatchEvent(new Event('online'))");
    await expect.poll(() => asked).toEqual([true, false]);
    expect(await shown()).toBe("http://far.example/far.png");
    // Taken away again so that the route doesn't outlast this test.
    await page.unroute("**/far.png");
  });

  test("that has to be fetched is drawn again when it has come", async () => {
    await run(`record = (values) => Object.assign(new Quovane.RecordModel(values), { getIsVirtual: () => false, getPrimaryColumnValue: () => values.id });
      image = record({ id: "11111111-0000-4000-8000-000000000001", Data: "" });
      holder = record({ id: 1 });
      holder.get = (path) => (path === "Photo" ? image : image.get("Data"));
      field.setName("Photo.Data");
      Quovane.ImageUtils.getCachingMode = () => Quovane.ImageCachingMode.FileSystem;
      Quovane.ImageUtils.requireFileSystemImage = () => ({ then: (arrived) => (arrive = arrived) });
      field.setValue(holder);`);
    expect(await run(`return [field.image.value, field.element.hasCls("x-default-image")]`)).toEqual(["", false]);
    // The record gets its path before the arrival is told, because the field then draws what the
    // record holds. Drawing again announces no second change.
    await run(`image.set("Data", "files/copy.png"); arrive({ isAsync: true });`);
    expect([await shown(), await run("return changes")]).toEqual(["files/copy.png", ["record"]]);
  });
});

describe("the name of a file", () => {
  // The field takes over what was typed when it loses the focus, so each entry has to end with
  // this.
  const leave = () => run("document.activeElement.blur()");

  test("is changed without its ending, and never emptied", async () => {
    await take("file");
    const input = page.locator("#file input");
    await input.focus();
    expect(await input.inputValue()).toBe("Offer.2026");
    await input.fill("Answer?");
    await leave();
    const state = "return [changes, field.getDisplayValue(), field.getValue(), field.getIsValid()]";
    // The change tells the name as typed. `getDisplayValue` drops the question mark and puts the
    // ending back, the file's content stays as it was, and the field counts as invalid.
    expect(await run(state)).toEqual([["Answer?"], "Answer.pdf", "data:text/plain,offer", false]);
    expect(await page.locator("#file .x-requirement-invalid-message").innerText()).toContain('<>\\*/:;?&|"@=');
    await input.focus();
    await input.fill("");
    await leave();
    // Leaving the field empty brings the former name back with its ending and announces nothing,
    // so the count stays at 1.
    expect([await input.inputValue(), await run("return changes.length")]).toEqual(["Answer?.pdf", 1]);
    await input.focus();
    await input.fill("Answer");
    await leave();
    expect(await run("return field.getIsValid()")).toBe(true);
  });

  // Only the last ending is held back. A name that begins with its only dot, or has none, is
  // edited whole.
  test.each([
    ["report.final.pdf", "report.final"],
    [".profile", ".profile"],
    ["notes", "notes"],
  ])("%s is edited as %s", async (name, edited) => {
    await take("file");
    await run(`field.setDisplayValue(${JSON.stringify(name)})`);
    await page.locator("#file input").focus();
    const base = await page.locator("#file input").inputValue();
    await leave();
    // Going in and out without typing must give the full name back and announce no change.
    expect([base, await run("return [field.getFullDisplayValue(), changes]")]).toEqual([edited, [name, []]]);
  });
});
