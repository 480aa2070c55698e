/*
 * Measures how long a contact's preview and edit pages take to open when it has 2,000 phone
 * numbers rather than 20. One function fills the client's database within the page, another opens
 * a contact and polls until its page can be used; both are sent to the browser as source text. The
 * test slows the processor after the data is in place and compares the medians.
 */
import { afterAll, test } from "vitest";
import { Phone } from "../tests/browser/phone";
import { openSignedIn } from "../tests/browser/signedIn";
import { median } from "./quantiles";

const phone = new Phone();
afterAll(() => phone.close());

const rounds = 7;
const counts = [20, 2000];

// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
type Script = any;

/** Gives the first contacts so many numbers each; answers who they are. */
async function giveNumbers(counts: readonly number[]): Promise<string[]> {
  const execute = (sqls: readonly string[]) =>
    new Promise<Script>((success, failure) =>
      (globalThis as Script).Quovane.DBExecutor.executeSql({ sqls, success, failure }),
    );
  const [{ rows }] = await execute(["SELECT Id FROM Contact ORDER BY Id"]);
  const contacts = counts.map((_, place): string => rows.item(place).Id);
  // The count goes into the first part of the Id and the running number into the last, so the two
  // contacts' rows can't collide: for 20, the first is 00000014-0000-4000-8000-000000000001 with
  // the number +49 721 00001.
  const insertions = counts.map(
    (count, place) => `WITH RECURSIVE number(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM number WHERE i < ${count})
      INSERT INTO ContactCommunication (Id, ContactId, CommunicationTypeId, Number)
      SELECT printf('%08x-0000-4000-8000-%012x', ${count}, i), '${contacts[place]}', Id, printf('+49 721 %05d', i)
      FROM number JOIN (SELECT Id FROM CommunicationType WHERE Name = 'Mobile phone')`,
  );
  await execute(["DELETE FROM ContactCommunication", ...insertions]);
  return contacts;
}

/** Opens a contact; answers how long it took until the user could do something there, and of how many elements the page is. */
function open([kind, recordId]: readonly [kind: string, recordId: string]): Promise<[time: number, elements: number]> {
  const { ComponentRegistry, util } = (globalThis as Script).Quovane;
  const start = performance.now();
  util[`open${kind}Page`]("Contact", { recordId });
  return new Promise((done) => {
    const look = () => {
      const page = document.querySelector(`#Contact${kind}Page`);
      // The page element keeps its id from one contact to the next, so its presence proves
      // nothing; the record shown must be the one asked for.
      const isShown = ComponentRegistry.get(`Contact${kind}Page`)?.panel.record?.getId() === recordId;
      const isReady = page?.querySelector(
        ":is([data-item-marker=edit], [data-item-marker=save]):not(.x-item-disabled)",
      );
      if (page && isShown && isReady && page.getAnimations().length === 0) {
        // The time is taken in a timer after the frame in which the page was found ready, with an
        // enabled button and no animation running.
        setTimeout(() => done([performance.now() - start, page.querySelectorAll("*").length]));
      } else requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  });
}

test("a contact with 2,000 phone numbers against one with 20, on a processor four times slower", async () => {
  const page = await openSignedIn(phone, "offline");
  const contacts = await page.evaluate(giveNumbers, counts);
  const session = await page.context().newCDPSession(page);
  await session.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  for (const kind of ["Preview", "Edit"]) {
    const times = contacts.map((): number[] => []);
    const elements: number[] = [];
    // Eight rounds run, of which seven count.
    for (let round = 0; round <= rounds; round++) {
      // The contacts alternate, so the one being opened is not the one already shown.
      for (const [place, contact] of contacts.entries()) {
        const [time, count] = await page.evaluate(open, [kind, contact] as const);
        elements[place] = count;
        // The first time, the page itself has to be made.
        if (round > 0) times[place]?.push(time);
      }
    }
    const [few = 0, many = 0] = times.map(median);
    const ratio = (many / few).toFixed(1);
    console.log(
      `${kind.padEnd(8)} ${many.toFixed(0)} ms against ${few.toFixed(0)}, ${ratio} times as long; ${elements[1]} elements against ${elements[0]}`,
    );
  }
});
