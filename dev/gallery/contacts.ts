/*
 * Makes sample contacts by arithmetic on their index, so a longer list begins with the same
 * contacts as a shorter one. The accounts are built once, as the module loads, and makeContacts
 * picks from them for its lookups. Nothing is random or read from the clock.
 */
import { ColumnTypes } from "../../src/core/vocabulary/enums";
import { defineModel } from "../../src/data/models/modelFactory";

const people =
  "Andrea Lindqvist,Tomasz Zieliński,Priya Raman,Hugo Marchetti,Ingrid Solberg,Daniel Okafor,Mei Tanaka,Carla Benítez,Oleksii Bondar,Sophie Lambert,Jonas Weber,Fatima El Amrani".split(
    ",",
  );
const companies =
  "Nordwind Logistics,Halden & Sons,Brightwater Clinics,Officina Moretti,Fjordkraft Partners,Lagos Fresh Foods,Kitagawa Optics".split(
    ",",
  );
const jobs = "Head of purchasing,Accountant,Managing director,Service engineer,Office manager".split(",");
const cities = "Karlsruhe,Gdańsk,Chennai,Bologna,Bergen,Lagos,Osaka,Sevilla".split(",");
const tones = ["rgb(61,108,185)", "rgb(122,90,181)", "rgb(47,127,116)", "rgb(164,87,58)", "rgb(93,107,130)"];

const Account = defineModel({
  name: "GalleryAccount",
  primaryDisplayColumnName: "Name",
  columns: [
    { name: "Id", columnType: ColumnTypes.guid },
    { name: "Name", columnType: ColumnTypes.string },
    { name: "City", columnType: ColumnTypes.string },
  ],
});

export const Contact = defineModel({
  name: "GalleryContact",
  primaryDisplayColumnName: "Name",
  columns: [
    { name: "Id", columnType: ColumnTypes.guid },
    { name: "Name", columnType: ColumnTypes.string },
    { name: "JobTitle", columnType: ColumnTypes.string },
    { name: "Account", columnType: ColumnTypes.lookup, modelName: "GalleryAccount" },
    { name: "Photo", columnType: ColumnTypes.image },
    { name: "Calls", columnType: ColumnTypes.number },
    { name: "IsActive", columnType: ColumnTypes.bool, caption: "Active" },
    { name: "ModifiedOn", columnType: ColumnTypes.date },
    { name: "Notes", columnType: ColumnTypes.string },
  ],
});

/**
 * Runs as the module loads: pick and guid are hoisted, but companies, cities and Account have to
 * stand above.
 */
const accounts = companies.map((Name, index) =>
  Account.create({ Id: guid(index, "a"), Name, City: pick(cities, index) }),
);

/** Contacts that might stand in any sales office's list, always the same ones. */
export function makeContacts(count: number) {
  return Array.from({ length: count }, (_, index) => {
    // Five shares no factor with the twelve people, so contacts 0 to 11 get twelve different
    // names. The added quotient shifts the next round by one: contact 12 takes entry 61 % 12 = 1,
    // not 0 again.
    const name = pick(people, index * 5 + Math.floor(index / people.length));
    // The remainders spread the gaps: contacts 4 and 10 have no job title, 3 and 8 no photo, 1 and
    // 4 are inactive. Days run from 28 down to 2 and start again, so the date stays in November
    // (month 10, counted from 0).
    return Contact.create({
      Id: guid(index, "c"),
      Name: name,
      JobTitle: index % 6 === 4 ? "" : pick(jobs, index * 3),
      Account: pick(accounts, index * 2 + Math.floor(index / 7)),
      Photo: index % 5 === 3 ? null : portrait(name, pick(tones, index)),
      Calls: index % 4,
      IsActive: index % 3 !== 1,
      ModifiedOn: new Date(2026, 10, 28 - (index % 27)),
      Notes: "Prefers to be called in the morning.\nOrders twice a year.",
    });
  });
}

/**
 * Wraps round the end of the list. The cast needs a list with entries: an empty one gives
 * undefined.
 */
function pick<T>(list: readonly T[], index: number): T {
  return list[index % list.length] as T;
}

/**
 * The kind has to be one hexadecimal digit; it keeps accounts and contacts apart. guid(3, "c")
 * gives cccccccc-0000-4000-8000-000000000003.
 */
function guid(index: number, kind: string): string {
  return `${kind.repeat(8)}-0000-4000-8000-${String(index).padStart(12, "0")}`;
}

/** A round mark with initials, as servers make for people without a photo. */
function portrait(name: string, tone: string): string {
  // Takes the first character of each word, then two of them: three words give FEA, then FE. These
  // must be Latin-1 characters, since btoa throws on others.
  const initials = name.replace(/(\S)\S*\s*/g, "$1").slice(0, 2);
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 40"><rect width="40" height="40" fill="${tone}"/><text x="20" y="26" text-anchor="middle" font-family="Arial" font-size="16" fill="white">${initials}</text></svg>`;
  return `data:image/svg+xml;base64,${btoa(svg)}`;
}
