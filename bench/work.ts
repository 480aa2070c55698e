import type { CDPSession, Page } from "playwright-core";

/** Reads how many milliseconds the page itself has worked since it began, however busy the machine is. */
export async function watchWork(page: Page): Promise<{ session: CDPSession; readWork: () => Promise<number> }> {
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const readWork = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return (metrics.find(({ name }) => name === "TaskDuration")?.value ?? 0) * 1000;
  };
  return { session, readWork };
}
