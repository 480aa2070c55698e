/** Texts and comments, quoted names, and words: enough of SQL to tell a word from a text that contains it. */
const parts = /'[^']*'|--[^\n]*|\/\*[\s\S]*?(?:\*\/|$)|"[^"]*"|`[^`]*`|\[[^\]]*\]|\w+/g;
const functions = /^["`[]?(?:readfile|writefile|fsdir|sha3_query)["`\]]?$/i;
const statements = /^(?:attach|vacuum)$/i;

/** The engine can read and write any file of this machine; the client's database is to be the only one. */
export function refuseForeignFiles(sql: string): void {
  if (!/(?:read|write)file|fsdir|sha3_query|attach|vacuum/i.test(sql)) return;
  const found = sql.match(parts)?.find((part) => functions.test(part) || statements.test(part));
  if (found) throw new Error(`The device's database knows no ${found}`);
}
