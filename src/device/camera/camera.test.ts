import { afterAll, beforeAll, expect, test } from "vitest";
import { type Client, type Script, scriptClient } from "../../../tests/contracts/client";

const agents = { Android: "Mozilla/5.0 (Linux; Android 14)", iOS: "Mozilla/5.0 (iPhone; CPU iPhone OS 17_0)" };

async function start(system: keyof typeof agents): Promise<Client> {
  const client = await scriptClient("native", { userAgent: agents[system] });
  await client.control("device", { system });
  await client.run(() => (globalThis as Script).Quovane.PlatformInitializer.initialize("hybrid"));
  return client;
}

/** Takes or picks a picture; answers what the caller hears: the place of the file and what it holds, or the failure. */
const capture = (client: Client, operation: string, config: object = {}) =>
  client.run(
    async ([operation, config]) => {
      const { Quovane } = globalThis as Script;
      const { Camera, File } = Quovane;
      try {
        const answers = await new Promise<string[]>((success, failure) =>
          Camera[operation]({ size: 256, ...config, success: (...given: string[]) => success(given), failure }),
        );
        const name = answers[1]?.replace(/^.*files\/persistent/, "");
        const content = name && (await new Promise((success) => File.readToEnd({ name, success })));
        return { answers, content };
      } catch (error) {
        const { innerException, data } = error as Script;
        const reason = innerException?.message ?? innerException?.getMessage();
        return { message: (error as Script).getMessage(), method: data?.methodName, reason };
      }
    },
    [operation, config] as const,
  );

let client: Client;

for (const system of ["Android", "iOS"] as const) {
  test.each(["captureFromCamera", "captureFromGallery"])(
    `on ${system} two pictures of one name are two files: %s`,
    async (operation) => {
      const client = await start(system);
      const first: Script = await capture(client, operation);
      await client.control("picture", "other.png");
      const other: Script = await capture(client, operation);
      await client.control("picture", "photo.png");
      const second: Script = await capture(client, operation);
      expect([first, other, second].map(({ answers }) => answers[0])).toEqual(["photo.png", "other.png", "photo.png"]);
      expect(second.answers[1]).not.toBe(first.answers[1]);
      expect([first.content.length > 100, first.content === second.content]).toEqual([true, true]);
      await client.close();
    },
  );
}

beforeAll(async () => {
  client = await start("Android");
});
afterAll(() => client.close());

test.each([
  ["Camera cancelled.", { answers: [] }],
  [
    "camera cancelled.",
    {
      message: "Unable to get a file",
      method: "captureFromCamera",
      reason: expect.stringMatching(/CameraProvider": camera cancelled.$/),
    },
  ],
])("a camera that says %j", async (picture, outcome) => {
  await client.control("picture", picture);
  expect(await capture(client, "captureFromCamera")).toEqual(outcome);
  await client.control("picture", "photo.png");
});

test("an empty path and an edited picture from Android's library", async () => {
  await client.control("answer", "QVCamera", "getPicture", { value: "", times: 1 });
  expect(await capture(client, "captureFromGallery")).toMatchObject({ reason: "This file source is not supported" });
  const names = await client.run(() => {
    const { CameraProvider } = (globalThis as Script).Quovane;
    return [
      CameraProvider.isModifiedImage("/files/temporary/modified.jpg?15"),
      CameraProvider.getFileNameFromIOSNativeURI("assets-library://asset/asset.PNG?id=1&ext=PNG"),
    ];
  });
  expect(names).toEqual([true, expect.stringMatching(/^\d+\.PNG$/)]);
});

test("the back button ends the application's own camera as cancelled, and later presses leave the page again", async () => {
  await client.run(() => {
    const { Quovane } = globalThis as Script;
    Quovane.FeatureUtils.useInternalCamera = () => true;
  });
  expect(await capture(client, "captureFromCamera")).toMatchObject({ answers: ["photo.png", expect.any(String)] });
  await client.control("answer", "QVCameraPreview", "takePicture", { silent: true, times: 1 });
  const cancelled = capture(client, "captureFromCamera");
  await expect.poll(() => client.control("calls", "QVCameraPreview", "takePicture")).toHaveLength(2);
  const isLocked = () => client.run(() => (globalThis as Script).Quovane.Router.Manager.isBackLocked);
  expect(await isLocked()).toBe(true);
  await client.control("event", "backbutton");
  expect([await cancelled, await isLocked()]).toEqual([{ answers: [] }, false]);
  expect(await client.control("calls", "QVCameraPreview", "stopCamera")).toHaveLength(2);
});
