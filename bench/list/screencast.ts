import type { CDPSession } from "playwright-core";
import { chromium } from "playwright-core";
import { findBrowser } from "../../scripts/install.js";

/** Where the list begins below its bar and search, in pixels of the page. */
const listTop = 130;
/** More than stands between two lines. */
const leastStretch = 40;

/** Counts the frames that were painted meanwhile, and those in which a stretch of the list has nothing at all on it. */
export async function countBlank(session: CDPSession, move: () => Promise<void>) {
  const frames: string[] = [];
  const keep = ({ data, sessionId }: { data: string; sessionId: number }) => {
    frames.push(data);
    session.send("Page.screencastFrameAck", { sessionId }).catch(() => undefined);
  };
  session.on("Page.screencastFrame", keep);
  await session.send("Page.startScreencast", { format: "jpeg", quality: 70, everyNthFrame: 1 });
  await move();
  await session.send("Page.stopScreencast");
  session.off("Page.screencastFrame", keep);

  const browser = await chromium.launch({ executablePath: findBrowser() });
  const page = await browser.newPage();
  const stretches = await page.evaluate(longestBlanks, { frames, listTop });
  await browser.close();
  return { all: stretches.length, blank: stretches.filter((height) => height >= leastStretch).length };
}

/** Of each picture the height of the longest stretch without any ink. It runs in a page, which can read pictures. */
async function longestBlanks({ frames, listTop }: { frames: string[]; listTop: number }): Promise<number[]> {
  const heights: number[] = [];
  for (const frame of frames) {
    const image = await createImageBitmap(await (await fetch(`data:image/jpeg;base64,${frame}`)).blob());
    const { width, height } = image;
    const canvas = new OffscreenCanvas(width, height).getContext("2d") as OffscreenCanvasRenderingContext2D;
    canvas.drawImage(image, 0, 0);
    const { data } = canvas.getImageData(0, 0, width, height);
    const scale = width / 360;
    let longest = 0;
    let blank = 0;
    for (let y = Math.round(listTop * scale); y < height; y++) {
      let hasInk = false;
      for (let at = (y * width + 8) * 4; at < ((y + 1) * width - 8) * 4 && !hasInk; at += 4) {
        hasInk = (data[at] as number) + (data[at + 1] as number) + (data[at + 2] as number) < 735;
      }
      blank = hasInk ? 0 : blank + 1;
      longest = Math.max(longest, blank / scale);
    }
    heights.push(longest);
  }
  return heights;
}
