/**
 * The phone's own busy mask: a layer over the page. It blocks touches as soon as something is busy, and after a moment
 * darkens the page and says what is going on.
 */
const layer = document.createElement("div");
layer.setAttribute("role", "status");
// Nothing modal on the page keeps fingers from it.
layer.dataset.besideModal = "";
layer.style.cssText = `position:fixed;inset:0;z-index:2147483646;display:none;align-items:center;justify-content:center;
  font:16px/1.5 Roboto,"Segoe UI","Helvetica Neue",Arial,sans-serif;touch-action:none`;
/** It keeps its size while the texts change. */
const card = layer.appendChild(document.createElement("div"));
card.style.cssText = `display:grid;justify-items:center;align-content:center;gap:20px;width:min(280px,80%);min-height:184px;
  padding:24px;box-sizing:border-box;border-radius:18px;background:#fff;color:#18212f;box-shadow:0 20px 48px #10182838;
  text-align:center;text-wrap:balance;white-space:pre-line;overflow-wrap:anywhere`;
const spinner = card.appendChild(document.createElement("div"));
spinner.style.cssText = `width:36px;height:36px;box-sizing:border-box;border:3px solid #ccdaf8;border-top-color:#2456c7;
  border-radius:50%`;
spinner.animate({ rotate: ["0deg", "360deg"] }, { duration: 900, iterations: Number.POSITIVE_INFINITY });
const message = card.appendChild(document.createElement("div"));
const cancel = card.appendChild(document.createElement("button"));
cancel.style.cssText = `font:inherit;color:#2456c7;background:none;border:0;padding:12px 20px;min-height:48px`;
cancel.addEventListener("click", () => {
  const { QVMask } = globalThis as { QVMask?: { onCancel?(): void } };
  QVMask?.onCancel?.();
});

let timer: ReturnType<typeof setTimeout> | undefined;

function reveal(isVisible: boolean): void {
  layer.style.background = isVisible ? "rgb(16 24 40 / 48%)" : "transparent";
  card.style.visibility = isVisible ? "visible" : "hidden";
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
