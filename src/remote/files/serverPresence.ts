import { ServerNotReachableException } from "#core/failures/exceptions";
import { EntityData } from "#remote/entityData/entityData";
import { get } from "#remote/entityData/requests";
import { fullAddress } from "#remote/entityData/urlBuilder";
import { isSilence, promised } from "#toolkit/answer";

/**
 * Fails when somebody else answers in the server's place, such as a network that wants its users to sign in: the server is
 * asked for the record to which a file belongs. The answer to the file itself doesn't show it. Of an upload's the phone tells
 * nothing, and a page that has come may be the file.
 */
export async function expectServer(fileAddress: string): Promise<void> {
  const [record] = /\w+Collection\([^)]*\)/.exec(fileAddress) ?? [];
  if (!record) return;
  const request = get(fullAddress(`${record}?$select=Id`));
  try {
    await promised((answers) =>
      EntityData.sendRequest({ request, isCancelable: false, suppressRequestEvents: true, ...answers }),
    );
  } catch (error) {
    if (isSilence(error) || error instanceof ServerNotReachableException) throw error;
  }
}
