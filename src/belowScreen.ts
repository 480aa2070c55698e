/** Loads every module that does without a screen: what Node.js can run. */
export const modules = import.meta.glob(
  [
    "./{toolkit,core,device,data,database,remote,structure,sdk,sync}/**/*.ts",
    "./shell/launch/*.ts",
    "!./**/*.test*.ts",
    "!./**/tests/**",
  ],
  { eager: true },
);
