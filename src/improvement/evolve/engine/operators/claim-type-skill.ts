import type { ClaimExample, ClaimType } from '../readers/claim-types.js';
import { skillText } from './skill-text.js';

const CLAIM_DESCRIPTIONS: { readonly [Type in ClaimType]?: string } = {
  calculate: 'Handle calculation and numerical difference requirements',
  compare: 'Handle comparison between two or more entities',
  aggregate: 'Handle requirements for totals, lists, and all items',
  provide_fact: 'Handle fact retrieval and information provision',
  identify_entity: 'Handle entity identification and finding',
  entity_property: 'Handle extraction of entity properties and attributes',
};

const CALCULATE_GUIDANCE = `1. **Do the calculation**: do not only name the numbers that go into it.
2. **Name the operation**: a difference, a sum or a ratio.
3. **Show the result**: as an equation or a plain statement.
4. **Include units**: days, percent, currency.

Wrong: "The projects were founded in 2011 and 2016."
Right: "2016 - 2011 = 5: the second project was founded 5 years later."`;

const COMPARE_GUIDANCE = `1. **Fetch both**: get the data of each entity explicitly.
2. **Put them side by side**: the same property of both.
3. **State the result**: say which one is larger, older or better.
4. **Give the values**: both of them, and their difference.`;

const AGGREGATE_GUIDANCE = `1. **Follow every page**: go on until no items are left.
2. **State the count**: the total number of items.
3. **List the items**: all of them, when all are asked for.
4. **Show the sum**: with the numbers that went into a total.`;

const GENERIC_GUIDANCE = `1. **Retrieve what is asked for**: the specific information of the claim.
2. **Present it explicitly**: do not leave it to be inferred.
3. **Use exact values**: copy them from the tool's response.
4. **Check the question**: is it this one that was answered?`;

const CLAIM_GUIDANCE: { readonly [Type in ClaimType]?: string } = {
  calculate: CALCULATE_GUIDANCE,
  compare: COMPARE_GUIDANCE,
  aggregate: AGGREGATE_GUIDANCE,
};

const VERIFICATION_CHECKLIST = `
## Verification Checklist

Before answering, verify:
- [ ] The necessary data was retrieved
- [ ] Required calculations or comparisons were done
- [ ] The result is stated explicitly
- [ ] Exact values are included, not descriptions of them
`;

/** "provide_fact" becomes "Provide Fact". */
const titleCaseClaimType = (type: string): string =>
  type.replaceAll('_', ' ').replace(/\b[a-z]/g, (letter) => letter.toUpperCase());

export function buildClaimTypeSkill(type: ClaimType, failures: readonly ClaimExample[]): string {
  const title = titleCaseClaimType(type);
  const body = [
    `# ${title} Handler`,
    '',
    '## Common Failures for This Claim Type',
    '',
    'Based on recent failures, this claim type often fails when:',
    ...failures.slice(0, 2).map(({ claim, justification }) => `- "${claim}" - ${justification}`),
    '',
    `## Guidelines for ${title} Claims`,
    '',
    CLAIM_GUIDANCE[type] ?? GENERIC_GUIDANCE,
    VERIFICATION_CHECKLIST,
  ].join('\n');
  return skillText(`${type}-handler`, CLAIM_DESCRIPTIONS[type] ?? `Handle ${type} type requirements`, body);
}
