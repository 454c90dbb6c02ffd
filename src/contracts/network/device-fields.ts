/** What is asked of each device of an inventory, and kept as text. */
export const deviceFields = [
  ...(['mac', 'ipaddress', 'modelname', 'hostname', 'group', 'scannedby', 'scanproto', 'status'] as const),
  ...(['isonline', 'timestamp', 'netmask', 'gateway', 'kernel', 'ap', 'topologyproto', 'svcdiscovia'] as const),
  ...(['isdhcp', 'type', 'tagged', 'agentVersion'] as const),
] as const;
export type DeviceField = (typeof deviceFields)[number];
