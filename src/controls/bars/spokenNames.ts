/*
 * Picks the accessible name of an icon-only button from a fixed table, by the culture of the user
 * or, when that is empty, the locale of the environment.
 */
import { currentUserInfo } from "#core/user/currentUserInfo";
import { environment } from "#toolkit/environment";

/** What screen readers call the buttons that show only an icon, by language. */
const names: Record<string, { readonly back: string; readonly menu: string }> = {
  cs: { back: "Zpět", menu: "Nabídka" },
  de: { back: "Zurück", menu: "Menü" },
  en: { back: "Back", menu: "Menu" },
  es: { back: "Atrás", menu: "Menú" },
  fr: { back: "Retour", menu: "Menu" },
  he: { back: "חזרה", menu: "תפריט" },
  pt: { back: "Voltar", menu: "Menu" },
  ro: { back: "Înapoi", menu: "Meniu" },
  ru: { back: "Назад", menu: "Меню" },
  uk: { back: "Назад", menu: "Меню" },
  vi: { back: "Quay lại", menu: "Menu" },
};

export function spokenName(name: "back" | "menu"): string {
  const culture = currentUserInfo.cultureName || environment.locale;
  // Only the first two letters count, so "pt-BR" finds "pt"; a language outside the table gets the
  // English names.
  return (names[culture.slice(0, 2)] ?? names.en)?.[name] ?? "";
}
