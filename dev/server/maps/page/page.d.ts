/** What the server puts before the scripts of this folder. */
declare const mapPage: {
  /** From the script's own address to the server's. */
  readonly home: string;
  readonly styles: string;
  readonly towns: readonly { readonly name: string; readonly latitude: number; readonly longitude: number }[];
  /** Countries by the lines that they share, in the form of TopoJSON. */
  readonly world: {
    readonly arcs: readonly (readonly [x: number, y: number][])[];
    readonly transform: { readonly scale: [x: number, y: number]; readonly translate: [x: number, y: number] };
    readonly objects: { readonly land: { readonly geometries: readonly [{ readonly arcs: readonly number[][][] }] } };
  };
};

/** Latitude and longitude. */
type MapPlace = [latitude: number, longitude: number];
