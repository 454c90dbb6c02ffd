import { type Attributes, type Pattern, tagsOf } from './pattern.js';

export const LIBRARY_VERSION = '1.0.0';

type Described = Omit<Pattern, 'version' | 'source' | 'tags' | 'attributes'> & { readonly attributes?: Attributes };

const rulesOf = (source: Pattern['source'], rules: readonly Described[]): Pattern[] =>
  rules.map((rule) => ({ version: 1, source, attributes: {}, tags: tagsOf(rule.eventType), ...rule }));

const macAddress = /^[\da-f]{2}(?:[:-][\da-f]{2}){5}$/i;
const normalized = (address: string): string => address.toUpperCase().replaceAll(':', '-');

/** What the vopra service says of itself and of its devices. */
const vopra = rulesOf('vopra', [
  {
    id: 'vopra.license.load-failed',
    eventType: 'license.load_failed',
    description: '授權檔載入失敗',
    terms: ['license', '授權', '載入失敗'],
    regex: /^license load error: (?<reason>.+)$/,
    example: 'license load error: file not found',
  },
  {
    id: 'vopra.license.machine-id-empty',
    eventType: 'license.identity_missing',
    description: 'machineID 為空',
    terms: ['machineID', '授權'],
    regex: /^license error: machineID is empty$/,
    example: 'license error: machineID is empty',
  },
  {
    id: 'vopra.license.shutdown-pending',
    eventType: 'license.shutdown_pending',
    description: '授權問題導致預定關閉',
    terms: ['shutdown', '授權', '即將關閉'],
    // Devices write "wiil" as well.
    regex:
      /^license error: (?<service>\S+) (?:will|wiil) shut down after (?<minutes>\d+) minutes,the reason is (?<reason>.+)$/,
    example: 'license error: demo will shut down after 10 minutes,the reason is license invalid',
  },
  {
    id: 'vopra.license.shutdown',
    eventType: 'license.shutdown',
    description: '授權訊息宣告服務關閉',
    terms: ['shutdown', '授權', '關閉'],
    regex: /^license error: (?<service>\S+) shut down,the reason is (?<reason>.+)$/,
    example: 'license error: demo shut down,the reason is license invalid',
  },
  {
    id: 'vopra.license.load',
    eventType: 'license.load_started',
    description: '授權載入流程；不代表驗證成功',
    terms: ['license', '載入'],
    regex: /^license:: LoadLicenseToQC$/,
    example: 'license:: LoadLicenseToQC',
  },
  {
    id: 'vopra.device.discovery',
    eventType: 'device.discovered',
    description: '發現設備',
    terms: ['新增設備', 'discovery'],
    regex: /^InsertDev: new device: (?<device>\S+)$/,
    extract: ({ device = '' }) => (macAddress.test(device) ? { device: normalized(device) } : null),
    example: 'InsertDev: new device: 02-00-00-00-00-01',
  },
  {
    id: 'vopra.device.availability',
    eventType: 'device.availability_changed',
    description: '輪詢回報設備 online/offline；不代表目前 inventory',
    terms: ['offline', 'online', '離線', '上線'],
    regex: /^devicePolling: Devices (?<state>online|offline): (?<devices>.+)$/,
    extract({ devices = '' }) {
      const addresses = devices.split(',').map((device) => device.trim());
      return addresses.every((device) => macAddress.test(device))
        ? { devices: addresses.map(normalized).join(',') }
        : null;
    },
    example: 'devicePolling: Devices offline: 02-00-00-00-00-01',
  },
  {
    id: 'vopra.service.active',
    eventType: 'service.availability_changed',
    description: '服務重新啟用',
    terms: ['service', '服務恢復'],
    regex: /^service_active: service (?<service>\S+) is reactivated$/,
    attributes: { state: 'active' },
    example: 'service_active: service collector is reactivated',
  },
  {
    id: 'vopra.service.inactive',
    eventType: 'service.availability_changed',
    description: '服務 inactive',
    terms: ['service', '服務停止'],
    regex: /^service_inactive: service (?<service>\S+) is inactive$/,
    attributes: { state: 'inactive' },
    example: 'service_inactive: service collector is inactive',
  },
  {
    id: 'vopra.service.exit',
    eventType: 'service.exited',
    description: '程序退出；不直接推斷 crash',
    terms: ['exit', '退出'],
    regex: /^main: exiting main\(\) (?<service>\S+)$/,
    example: 'main: exiting main() demo',
  },
  {
    id: 'vopra.service.monitor-start',
    eventType: 'service.start_requested',
    description: 'monitor 啟動程序；命令不抽入屬性',
    terms: ['restart', '啟動', 'monitor'],
    regex: /^monitor: monitor: run #(?<attempt>\d+) \[.+\]$/,
    example: 'monitor: monitor: run #1 [demo-service]',
  },
  {
    id: 'vopra.update.available',
    eventType: 'software.update_available',
    description: '版本更新通知，不以 PRI 判定故障',
    terms: ['update', '版本更新'],
    regex:
      /^AutoUpdateService: The root service (?<service>\S+) has the latest version (?<latest>\S+), while the current version is (?<current>\S+)\. If you wish to update to \S+, please refer to the user manual, Chapter [\d.]+\.$/,
    example:
      'AutoUpdateService: The root service demo has the latest version v2.0.0, while the current version is v1.0.0. If you wish to update to v2.0.0, please refer to the user manual, Chapter 6.20.1.',
  },
]);

/** What switches say, passed on by the service. */
const switches = rulesOf('switch-syslog', [
  {
    id: 'switch.link.down',
    eventType: 'network.interface.state_changed',
    description: '介面 link down',
    terms: ['link down', '斷線', '介面', 'port'],
    regex: /^Link Status: (?<interface>Port\d+) link is down\.$/,
    attributes: { state: 'down' },
    example: 'Link Status: Port8 link is down.',
  },
  {
    id: 'switch.link.up',
    eventType: 'network.interface.state_changed',
    description: '介面 link up 與協商速率',
    terms: ['link up', '連線', '介面', 'port'],
    regex: /^Link Status: (?<interface>Port\d+) link is up, duplex=(?<duplex>[^,]+), speed=(?<speed>\d+)\.?$/,
    attributes: { state: 'up' },
    example: 'Link Status: Port8 link is up, duplex=Full Duplex, speed=1000.',
  },
  {
    id: 'switch.power.state',
    eventType: 'hardware.power.state_changed',
    description: '電源輸入狀態',
    terms: ['power', '電源'],
    regex: /^Power Status: (?<power>Power_\d+) is (?<state>up|down)$/,
    example: 'Power Status: Power_1 is up',
  },
  {
    id: 'switch.auth.ssh-success',
    eventType: 'security.authentication.succeeded',
    description: 'SSH 登入成功',
    terms: ['login', 'authentication', '登入'],
    regex: /^(?<user>[^\s()]+)\((?<client>[^()]+)\):Authentication Success\s+from SSH$/,
    attributes: { method: 'SSH' },
    example: 'operator(192.0.2.20):Authentication Success from SSH',
  },
  {
    id: 'switch.auth.reset-success',
    eventType: 'security.authentication.succeeded',
    description: 'RESET 介面認證成功',
    terms: ['login', 'authentication', '登入'],
    regex: /^Switch View\(RESET\): Authentication success$/,
    attributes: { method: 'RESET' },
    example: 'Switch View(RESET): Authentication success',
  },
  {
    id: 'switch.boot',
    eventType: 'device.booting',
    description: '交換器啟動',
    terms: ['boot', '重啟'],
    regex: /^Switch View\(RESET\): booting the switch$/,
    example: 'Switch View(RESET): booting the switch',
  },
  {
    id: 'switch.warm-start',
    eventType: 'device.warm_started',
    description: 'Warm Start 訊息',
    terms: ['boot', '重啟', 'warm start'],
    regex: /^Warm Start$/,
    example: 'Warm Start',
  },
]);

/** The rules that come with the application. No workspace changes them. */
export const PATTERNS: readonly Pattern[] = [...vopra, ...switches];
