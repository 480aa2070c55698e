/*
 * Sets up the firm behind the server and its staff as constants that other data modules import.
 * Ids are made from names through `idOf`, so a changed spelling changes the id that other records
 * point to.
 */
import { idOf } from "./chance";

/** The firm whose server this is: it furnishes offices, schools and waiting rooms. */
export const office = {
  id: idOf("Hollin & Wren"),
  name: "Hollin & Wren",
  domain: "hollinwren.example",
  /** Of its logo. */
  design: 223,
};

export interface Colleague {
  readonly id: string;
  readonly name: string;
  readonly job: string;
  readonly looks: "woman" | "man";
  readonly age: number;
  /** In which they write what others read. */
  readonly writes: "en" | "de" | "uk" | "he";
  /** The countries that they look after. */
  readonly countries: readonly string[];
  readonly city: string;
}

/**
 * Splits `countries` at single spaces, so "GB IE" becomes ["GB", "IE"]; an empty string would give
 * one empty code, not an empty list. Without a last argument the colleague writes "en".
 */
const colleague = (
  name: string,
  job: string,
  looks: "woman" | "man",
  age: number,
  city: string,
  countries: string,
  writes: Colleague["writes"] = "en",
): Colleague => ({ id: idOf(name), name, job, looks, age, city, countries: countries.split(" "), writes });

/**
 * `makeOverlaps` finds the firms of an owner by comparing with these very objects, so a copy with
 * equal fields would not count as the same colleague.
 */
export const colleagues = {
  ann: colleague("Ann Whitcombe", "Account manager", "woman", 38, "Bristol", "GB IE"),
  ben: colleague("Ben Hartung", "Vertrieb Deutschland und Österreich", "man", 45, "Hamburg", "DE AT", "de"),
  eva: colleague("Eva Lindmark", "Account manager, Nordics", "woman", 33, "Göteborg", "SE NL PL"),
  ivo: colleague("Ivo Castellan", "Account manager, South", "man", 52, "Bologna", "IT ES BR"),
  claire: colleague("Claire Vautrin", "Account manager, France", "woman", 47, "Lyon", "FR"),
  malcolm: colleague("Malcolm Reyes", "Account manager, Americas", "man", 41, "Boston, MA", "US"),
  oksana: colleague("Оксана Вербицька", "Менеджер із продажу", "woman", 29, "Львів", "UA", "uk"),
  noa: colleague("נועה סלע", "מנהלת לקוחות", "woman", 36, "חיפה", "IL", "he"),
};
