import { z } from 'zod';
import { trimmedText } from '../text.js';

export const OntologyDomainSchema = z.enum(['site-diagnostics', 'flow', 'knowledge-base', 'custom']);
export type OntologyDomainSchema = z.output<typeof OntologyDomainSchema>;

export const KindIdSchema = trimmedText(1, 64).regex(/^[a-z][a-z0-9_]*$/, 'Entity kind must be snake_case.');
export const PredicateIdSchema = trimmedText(1, 64).regex(
  /^[A-Z][A-Z0-9_]*$/,
  'Relation predicate must be UPPER_SNAKE_CASE.',
);

const description = trimmedText(1, 400);
const kindIds = z.array(KindIdSchema).max(32).default([]);

export const EntityKindDefinitionSchema = z.object({
  kind: KindIdSchema,
  domain: OntologyDomainSchema,
  description,
  /** Every entity of the kind carries these with a value that is neither null nor empty. */
  requiredAttributes: z.array(trimmedText(1, 64)).max(16).default([]),
});
export type EntityKindDefinitionSchema = z.output<typeof EntityKindDefinitionSchema>;

/** An empty list of kinds stands for any kind. */
export const PredicateDefinitionSchema = z.object({
  predicate: PredicateIdSchema,
  domain: OntologyDomainSchema,
  description,
  allowedFromKinds: kindIds,
  allowedToKinds: kindIds,
});
export type PredicateDefinitionSchema = z.output<typeof PredicateDefinitionSchema>;

const kinds = (domain: OntologyDomainSchema, descriptions: Record<string, string>): EntityKindDefinitionSchema[] =>
  Object.entries(descriptions).map(([kind, description]) => ({ kind, domain, description, requiredAttributes: [] }));

/** Built into every ontology; users cannot redefine them. */
export const CORE_ENTITY_KINDS: readonly EntityKindDefinitionSchema[] = [
  ...kinds('site-diagnostics', {
    site: 'Physical or logical site, plant, or data center.',
    device_group: 'Logical group of managed network or edge devices.',
    device: 'Managed switch, router, gateway, AP, or host.',
    interface: 'Device port or logical interface (e.g. Gi1/0/24, eth0).',
    vlan: '802.1Q VLAN broadcast segment across switches.',
    subnet: 'IPv4/IPv6 network prefix, gateway, or DHCP subnet.',
    network_link: 'L2/L3 trunk, LAG, WAN circuit, or BGP/OSPF peering link.',
    wireless_ssid: 'WLAN SSID or RF profile broadcast by access points.',
    firewall_rule: 'ACL, NAT, or security policy rule across zones/interfaces.',
    diagnostic_probe: 'Network SLA probe, syslog rule, or snapshot check.',
    incident: 'Diagnosed operational/network outage or anomaly.',
  }),
  ...kinds('flow', {
    process_step: 'Step or station in an operational workflow.',
    work_order: 'Production or maintenance work order.',
    part: 'Component or BOM item shared across MES and ERP.',
    purchase_requisition: 'Internal request to procure parts or materials (PR).',
    purchase_order: 'External supplier order for parts or services (PO).',
    supplier: 'Vendor or manufacturer supplying parts or equipment.',
  }),
  ...kinds('knowledge-base', {
    concept: 'Canonical domain concept or architecture topic.',
    sop: 'Standard operating procedure or troubleshooting runbook.',
    decision: 'Recorded engineering, operational, or policy decision.',
    note: 'Knowledge base note, postmortem finding, or hypothesis.',
  }),
];

const kindList = (kinds: string): string[] => (kinds === 'any' ? [] : kinds.split(' '));
const predicates = (
  domain: OntologyDomainSchema,
  rows: Record<string, [description: string, from: string, to: string]>,
): PredicateDefinitionSchema[] =>
  Object.entries(rows).map(([predicate, [description, from, to]]) => ({
    predicate,
    domain,
    description,
    allowedFromKinds: kindList(from),
    allowedToKinds: kindList(to),
  }));

/** Built into every ontology, like `CORE_ENTITY_KINDS`. */
export const CORE_PREDICATES: readonly PredicateDefinitionSchema[] = [
  ...predicates('site-diagnostics', {
    MANAGES: ['A site manages an observed network device.', 'site', 'device'],
    BELONGS_TO: [
      'Entity belongs to a parent site, group, device, VLAN, or subnet.',
      'any',
      'site device_group device interface vlan subnet',
    ],
    CONNECTS_TO: [
      'Connectivity link between devices, interfaces, VLANs, or subnets.',
      'device interface network_link vlan subnet wireless_ssid',
      'device interface network_link vlan subnet wireless_ssid',
    ],
    UPSTREAM_OF: [
      'Upstream dependency feeding downstream devices, VLANs, or subnets.',
      'device interface network_link subnet vlan',
      'device interface network_link subnet vlan',
    ],
    ROUTES_TO: [
      'L3 routing path or BGP/OSPF peering between subnets/links/devices.',
      'device interface subnet network_link',
      'device interface subnet network_link',
    ],
    MONITORS: ['Diagnostic probe or device monitors a target network entity.', 'diagnostic_probe device', 'any'],
    AFFECTS: [
      'Incident, firewall rule, or probe affects a target entity.',
      'incident firewall_rule diagnostic_probe',
      'any',
    ],
  }),
  ...predicates('flow', {
    NEXT_STEP: ['Sequential transition to the next workflow step.', 'process_step', 'process_step'],
    REQUIRES_PART: ['Work order, step, or device requires a specific part.', 'work_order process_step device', 'part'],
    TRIGGERS: [
      'Event, shortage, or order triggers a downstream entity.',
      'any',
      'purchase_requisition purchase_order work_order process_step incident',
    ],
    FULFILLS: [
      'Order or requisition fulfills a shortage or work order.',
      'purchase_order purchase_requisition',
      'purchase_requisition part work_order',
    ],
    SUPPLIED_BY: ['Part, order, or device is provided by a supplier.', 'part purchase_order device', 'supplier'],
    BLOCKS: [
      'Failure, policy, or shortage blocks a downstream workflow or network.',
      'any',
      'work_order process_step purchase_order subnet vlan device',
    ],
  }),
  ...predicates('knowledge-base', {
    APPLIES_TO: ['SOP, decision, or note applies to a target entity.', 'sop decision note concept', 'any'],
    SUPERSEDES: ['Newer decision or SOP replaces and retires an older one.', 'decision sop note', 'decision sop note'],
    SUPPORTS: [
      'Item provides supporting evidence for another item.',
      'note decision sop incident',
      'note decision concept incident',
    ],
    CONTRADICTS: [
      'Finding contradicts a prior hypothesis or claim.',
      'note decision incident',
      'note decision concept incident',
    ],
    REFERENCES: ['Semantic reference between knowledge and domain entities.', 'any', 'any'],
  }),
];

export const NETWORK_DIAGNOSTIC_EVENTS = [
  'interface.link_down',
  'interface.crc_errors',
  'bgp.peer_down',
  'ospf.neighbor_flap',
  'stp.topology_change',
  'vlan.mismatch',
  'dhcp.pool_exhausted',
  'wireless.deauth_storm',
  'firewall.drop_spike',
  'device.high_cpu',
  'snapshot.config_drift',
] as const;

/** Advice: an observation may name any other event type. */
export const CORE_EVENT_CATALOG: Readonly<Record<OntologyDomainSchema, readonly string[]>> = {
  'site-diagnostics': NETWORK_DIAGNOSTIC_EVENTS,
  flow: ['mes.material_shortage', 'erp.pr_created', 'erp.po_eta_delayed', 'work_order.blocked'],
  'knowledge-base': ['sop.verified', 'hypothesis.tested', 'decision.superseded'],
  custom: [],
};
