import {
  BatteryCharging,
  Cable,
  Cctv,
  CircleCheck,
  Cloud,
  Cpu,
  Database,
  GitBranch,
  HardDrive,
  Laptop,
  type LucideIcon,
  Monitor,
  Network,
  PanelsTopLeft,
  Play,
  Printer,
  Router,
  Server,
  Shield,
  Smartphone,
  Split,
  Wifi,
  Workflow,
} from 'lucide-react';
import type { Node } from './diagram-layout.js';

interface Kind {
  icon: LucideIcon;
  /** Where it reads otherwise than it is written. */
  name?: string;
  /** Of the tile behind its icon. */
  tint?: string;
}

const SKY = '#0284c7';
const AMBER = '#d97706';
const GREEN = '#059669';
export const INDIGO = '#6366f1';

export const kinds: Readonly<Record<Node['kind'], Kind>> = {
  router: { icon: Router, tint: SKY },
  switch: { icon: Network, tint: SKY },
  server: { icon: Server },
  endpoint: { icon: Monitor },
  cloud: { icon: Cloud },
  firewall: { icon: Shield, tint: AMBER },
  'access-point': { icon: Wifi, name: 'Access point' },
  modem: { icon: Cable },
  'load-balancer': { icon: Split, name: 'Load balancer' },
  nas: { icon: HardDrive, name: 'NAS' },
  database: { icon: Database },
  printer: { icon: Printer },
  camera: { icon: Cctv },
  phone: { icon: Smartphone },
  laptop: { icon: Laptop },
  iot: { icon: Cpu, name: 'IoT' },
  ups: { icon: BatteryCharging, name: 'UPS' },
  rack: { icon: PanelsTopLeft },
  process: { icon: Workflow },
  decision: { icon: GitBranch, tint: AMBER },
  start: { icon: Play, tint: GREEN },
  end: { icon: CircleCheck, tint: GREEN },
};

export const statusColors: Readonly<Record<NonNullable<Node['status']>, string>> = {
  healthy: '#059669',
  warning: '#d97706',
  critical: '#e11d48',
  unknown: '#94a3b8',
};
