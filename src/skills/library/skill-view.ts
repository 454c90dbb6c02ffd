import { LibrarySkillSchema, type SkillTestReceiptSchema } from '../../contracts/skills/skills.js';
import { cutText } from '../../kernel/text.js';

const DESCRIPTION_CHARS = 300;
/** How much a reply has of a proposal: it has room for a skill, a receipt and little more. */
const PROPOSAL_BYTES = 16_000;
/** How much there is of a proposal where there is room for little more than that there is one. */
export const SHORT_PROPOSAL_BYTES = 300;

/** What others see of a skill: of earlier versions only that they exist, and of long texts the beginning. */
export function skillView(skill: LibrarySkillSchema, proposalBytes = PROPOSAL_BYTES): LibrarySkillSchema {
  const { versions, lastTest, ...rest } = LibrarySkillSchema.parse(skill);
  return {
    ...rest,
    ...(lastTest !== undefined && { lastTest: lastTest && receiptView(lastTest, proposalBytes) }),
    versions: versions.map((version, index) =>
      index < versions.length - 1
        ? { ...version, name: '', description: '', source: '' }
        : { ...version, description: shortened(version.description) },
    ),
  };
}

/** The library keeps a proposal whole, but a reply may be too small for it. */
export function receiptView(receipt: SkillTestReceiptSchema, proposalBytes = PROPOSAL_BYTES): SkillTestReceiptSchema {
  const { repairProposal } = receipt;
  return repairProposal === undefined
    ? receipt
    : { ...receipt, repairProposal: cutText(repairProposal, { jsonBytes: proposalBytes }) };
}

const shortened = (description: string): string =>
  description.length > DESCRIPTION_CHARS ? `${cutText(description, { units: DESCRIPTION_CHARS - 3 })}…` : description;
