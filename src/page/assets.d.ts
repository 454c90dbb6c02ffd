declare module '*.css';

/** Land as one object of the topology. Read as it is written, its type alone would hold half a million numbers. */
declare module 'world-atlas/land-50m.json' {
  const topology: import('topojson-specification').Topology<{
    land: import('topojson-specification').GeometryCollection;
  }>;
  export default topology;
}
