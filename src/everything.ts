/** The look of all, then the styles beside the modules in the order of the rooms: a control can refine what it is made of. */
export const styles = [
  import.meta.glob("./screen/look/index.css", { eager: true }),
  import.meta.glob(["./screen/**/*.css", "!./screen/look/*.css"], { eager: true }),
  import.meta.glob("./{controls,pages,records,rich,shell}/**/*.css", { eager: true }),
];

/**
 * Loads every module of the client, so that every published name answers. What stands on a large library comes when it is
 * first needed.
 */
export const modules = import.meta.glob(
  ["./*/**/*.ts", "!./rich/charts/library/*.ts", "!./**/*.test*.ts", "!./**/tests/**"],
  { eager: true },
);
