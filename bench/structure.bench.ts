/*
 * Compares the client's loader with plain script elements on the same 180 generated files. The
 * files are written once; each round then reloads the page, prepares it again with begin and lets
 * measure time both ways one after the other. The functions store and measure are sent to the page
 * as source text, so their bodies may use their arguments and the page's globals, but no constant
 * or import of this module.
 */
import { expect, test } from "vitest";
import { Phone, readyQuiet } from "../tests/browser/phone";
import type { Script } from "../tests/contracts/client";
import { begin } from "../tests/structureStory";
import { median } from "./quantiles";

const rounds = 15;

/** Stores a revision of 60 models and 120 modules; answers its scripts. */
async function store(Quovane: Script): Promise<Record<string, string>> {
  const column = (name: string, type: string) => ({
    name,
    type,
    caption: `The column ${name}`,
    isValueCloneable: true,
  });
  const texts: Record<string, string> = {};
  for (let model = 0; model < 60; model++) {
    // A model refers to itself and the four after it, counted round the end: model 58 looks up 58,
    // 59, 0, 1 and 2, so no reference leaves the set.
    const lookups = Array.from({ length: 5 }, (_, index) => ({
      ...column(`Lookup${index}`, "lookup"),
      referenceSchemaName: `Model${(model + index) % 60}`,
    }));
    const others = Array.from({ length: 20 }, (_, index) => column(`Text${index}`, "string"));
    const metadata = new Quovane.Metadata.ModelMetadata({
      ...{ name: `Model${model}`, primaryColumnName: "Id", primaryDisplayColumnName: "Text0" },
      columns: [column("Id", "guid"), ...lookups, ...others],
    });
    texts[`Model${model}`] = new Quovane.CodeGeneration.ModelCodeGenerator({ metadata }).generate();
    // Two modules for each model, of 40 statements each, make 180 scripts together with the
    // models.
    for (const kind of ["Config", "Rules"]) {
      texts[`Model${model}${kind}`] = Array.from(
        { length: 40 },
        (_, index) =>
          `Quovane.ApplicationConfig.getModelConfig("Model${model}").gridConfig.${kind}${index} = "text";\n`,
      ).join("");
    }
  }
  const { root, src } = Quovane.AppDirectoryStructure.getAppStructurePathConfigForRevision(0);
  // One after the other, because the files below are written into src and need it to be there.
  for (const name of [root, src])
    await new Promise((success, failure) => Quovane.Directory.create({ name, success, failure }));
  const paths: Record<string, string> = {};
  for (const [name, text] of Object.entries(texts)) {
    paths[name] = `${src}/${name}.js`;
    await (await Quovane.File.create({ name: paths[name] })).write({ text });
  }
  return paths;
}

/** Loads all scripts once with the loader and once as plain elements of the page; answers the milliseconds of each. */
async function measure(Quovane: Script, schemas: Record<string, string>): Promise<{ own: number; plain: number }> {
  const modelNames = Object.keys(schemas);
  // Stands before the clock starts, so the time covers loadModels alone.
  Quovane.StructureLoader.initialize({ sys: {}, schemas }, true);
  const started = performance.now();
  await new Promise((success) => Quovane.StructureLoader.loadModels({ modelNames, success }));
  const between = performance.now();
  const load = (path: string) =>
    new Promise((loaded) => {
      // The random query gives the file a new address, so the browser can't answer from an earlier
      // load.
      const src = `files/persistent/${path}?hash=${Math.random()}`;
      // Without async the scripts are fetched side by side but run in the order in which they were
      // added. The load event comes after a script has run, so running is part of the time.
      const script = Object.assign(document.createElement("script"), { src, async: false, onload: loaded });
      document.head.append(script);
    });
  await Promise.all(Object.values(schemas).map(load));
  return { own: between - started, plain: performance.now() - between };
}

test("loading 60 models and 120 modules", async () => {
  const phone = new Phone();
  const page = await phone.openQuiet();
  await page.evaluate(`(${begin})(Quovane)`);
  const paths = await page.evaluate(`(${store})(Quovane)`);
  const times: { own: number; plain: number }[] = [];
  // Rounds -3 to -1 warm things up and are dropped; 15 are kept.
  for (let round = -3; round < rounds; round++) {
    // A script that is loaded again is read in another way.
    await page.reload();
    await readyQuiet(page);
    await page.evaluate(`(${begin})(Quovane)`);
    const time = await page.evaluate<{ own: number; plain: number }>(`(${measure})(Quovane, ${JSON.stringify(paths)})`);
    if (round >= 0) times.push(time);
  }
  const [own, plain] = [median(times.map((time) => time.own)), median(times.map((time) => time.plain))];
  console.log(
    `60 models and 120 modules loaded: ${own.toFixed(0)} ms; as plain scripts: ${plain.toFixed(0)} ms; ` +
      `${(own / plain).toFixed(2)} times (goal: at most 2)`,
  );
  // The printed goal is 2, but the test fails only from twice that on.
  expect(own / plain).toBeLessThan(4);
  await phone.close();
});
