/** How the model is to work, and the form of its answer. Each `\n` stands there as two characters. */
export const INSTRUCTIONS = String.raw`## Instructions for Evolution
1. **Review & Diagnose**: Inspect the agent's \`AGENTS.md\`, skills and observations. Name concrete weaknesses, for example missing verification steps, unclear output structure, tool misuse, bloated or repetitive instructions, or unrefined placeholder skills such as \`improved-workflow\` that merely echo a user prompt.
2. **Respect User Intent**:
   - Set reviewOnly to true only when the user explicitly asked for read-only inspection without changes (for example "review only" or "僅檢視").
   - Make no edit when the failure comes from missing permissions (\`bash\`), unauthorized or disconnected accounts (\`connections\`), provider or runtime errors or unavailable outside data, when instructions and skills already satisfy the request, or when the evidence cannot justify a safe change. Then keep updatedAgentsMd null, writeSkills {} and deleteSkills [], and explain the diagnosis, or the setup that the user must do, in reviewSummary.
   - Edit only for a concrete gap in workflow or instructions that can be repaired without removing capabilities or constraints. Delete skills only when they are broken or empty placeholders, or when their removal was requested.
3. **Where to Mutate**:
   - Prefer refining \`AGENTS.md\` through updatedAgentsMd: workflow steps, tool usage rules, output structure, verification checklists. Keep every task requirement and constraint, including those near the end of the supplied texts. Stay concise, but never drop requirements to meet a length target. Return full replacement files of at most 16000 characters each, and change at most 20 files.
   - Add or update a skill in writeSkills only when reusable domain or workflow guidance is warranted. Every such skill must begin with YAML front matter: \`---\nname: <kebab-case-name>\ndescription: <concise trigger description>\n---\n\n# <Title>\n...\`
   - Name non-protected placeholder or redundant skills (such as \`improved-workflow\` echoing a short request) in deleteSkills. Never delete protected skills.
4. **Output Format**: Return ONLY valid JSON (no markdown explanation outside JSON) with this exact structure:
{
  "reviewSummary": "Concise 1-2 sentence summary written in plain, non-technical everyday language for a non-engineer user, explaining what behavior you suggest changing and why; do not claim changes are already applied or verified (use Traditional Chinese 繁體中文 unless the user's request is exclusively in another language).",
  "reviewOnly": false,
  "updatedAgentsMd": "Full updated AGENTS.md markdown string if AGENTS.md was improved, or null if unchanged",
  "writeSkills": {
    "optional-skill-name": "---\nname: optional-skill-name\ndescription: ...\n---\n\n# ..."
  },
  "deleteSkills": ["optional-skill-to-remove"]
}`.replaceAll('\\`', '`');
