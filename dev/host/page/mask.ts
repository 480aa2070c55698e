/**
 * The phone's own busy mask: a layer over the page. It blocks touches as soon as something is busy, and after a moment
 * darkens the page and says what is going on.
 */
const layer = document.createElement("div");
layer.setAttribute("role", "status");
// Nothing modal on the page keeps fingers from it.
layer.dataset.besideModal = "";
layer.style.cssText = `position:fixed;inset:0;z-index:2147483647;display:none;flex-direction:column;align-items:center;
  justify-content:center;gap:16px;padding:24px;box-sizing:border-box;color:#fff;font:16px/1.4 system-ui,sans-serif;
  text-align:center;white-space:pre-line;touch-action:none`;
const message = layer.appendChild(document.createElement("div"));
const cancel = layer.appendChild(document.createElement("button"));
cancel.style.cssText = `font:inherit;color:inherit;background:none;border:1px solid currentColor;border-radius:8px;
  padding:12px 20px;min-height:48px`;
cancel.addEventListener("click", () => {
  const { QVMask } = globalThis as { QVMask?: { onCancel?(): void } };
  QVMask?.onCancel?.();
});

let timer: ReturnType<typeof setTimeout> | undefined;

function reveal(isVisible: boolean): void {
  layer.style.background = isVisible ? "rgb(0 0 0 / 60%)" : "transparent";
  for (const part of [message, cancel]) part.style.visibility = isVisible ? "visible" : "hidden";
}

const actions: Record<string, (...args: never[]) => void> = {
  show(text: string | null, delay: number, count: number, hasCancelButton: boolean, caption: string | null) {
    message.textContent = text;
    actions.setCancelButton?.(...([caption, hasCancelButton] as never[]));
    if (count <= 0) return;
    if (layer.style.display === "none") reveal(false);
    layer.style.display = "flex";
    document.body.append(layer);
    clearTimeout(timer);
    timer = setTimeout(() => reveal(true), delay);
  },
  hide(count: number) {
    if (count > 0) return;
    clearTimeout(timer);
    layer.style.display = "none";
  },
  setMessage(text: string | null) {
    message.textContent = text;
  },
  setCancelButton(caption: string | null, isVisible: boolean) {
    cancel.textContent = caption;
    cancel.style.display = isVisible ? "" : "none";
  },
};

/** Follows the calls of the mask's service. */
export function drawMask(action: string, args: readonly unknown[]): void {
  actions[action]?.(...(args as never[]));
}
