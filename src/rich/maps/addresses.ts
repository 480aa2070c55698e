const { VITE_YANDEX_MAPS, VITE_GOOGLE_MAPS, VITE_MAP_PINS } = import.meta.env;

/** Where the map services are, each address with "/" at its end: settings of the build, such as those in entry/.env. */
export const mapAddresses = {
  yandex: VITE_YANDEX_MAPS ?? "https://api-maps.yandex.ru/",
  google: VITE_GOOGLE_MAPS ?? "https://maps.googleapis.com/",
  /** Draws pins with a number. */
  pins: VITE_MAP_PINS ?? "https://chart.googleapis.com/",
} as { readonly [service: string]: string } & Record<"yandex" | "google" | "pins", string>;
