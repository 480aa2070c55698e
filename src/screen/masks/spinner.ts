const drawing = (cls: string, circles: readonly string[]) =>
  `<svg class="${cls}" width="120" height="120" viewBox="0 0 100 100" aria-hidden="true">${circles
    .map((circle) => `<circle ${circle} cx="50" cy="50" r="40" fill="none" stroke-width="6"/>`)
    .join("")}</svg>`;

/** The busy sign: an arc that runs along a track. */
export const spinnerMarkup = drawing("qv-loading-spinner", [
  'class="qv-loading-spinner-c1" stroke="#e0e0e0"',
  'class="qv-loading-spinner-c2" stroke="#4caf50" stroke-linecap="square"',
]);

/** The same for dark grounds. */
export const whiteSpinnerMarkup = drawing("qv-loading-spinner-white", [
  'class="qv-loading-spinner-circle" stroke="#ffffff"',
]);
