// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
type Client = any;

export interface Typed {
  name: string;
  password: string | undefined;
}

/**
 * Types a name and a password where the client asks for them, and answers the question that may follow; tells what came of
 * it. Runs in a client's script context without a screen.
 */
export async function signInAs(Quovane: Client, typed: Typed, answer: "yes" | "no"): Promise<string[]> {
  const told: string[] = [];
  const showConfirmation = (question: Client) => {
    told.push("asked");
    question[`${answer}Callback`]?.();
    question.hideCallback();
  };
  Quovane.define("Quovane.MessageBox", { singleton: true, showConfirmation });
  Quovane.util.redirectToPage = (page: string, hash: string) => void told.push(`${page}#${hash}`);
  Quovane.util.addController = (_name: string, { options }: Client) => {
    options.listeners.login({}, typed);
    // A key that is pressed once more, on a name typed further, before the server has answered.
    options.listeners.login({}, { ...typed, name: `${typed.name}x` });
  };
  Quovane.Router.route = (_name: string, provider: Client) => provider.openCredentialsPage();
  await new Promise<void>((resolve) => {
    const end = (name: string) => (exception?: Client) => {
      told.push(exception?.self?.name ?? name);
      resolve();
    };
    Quovane.LoginManager.login({ success: end("success"), failure: end("failure"), cancelled: end("cancelled") });
  });
  return told;
}
