/** The texts that everybody accepts before the first use: terms, licence, privacy and withdrawal. */
export const LEGAL_KINDS = ["agb", "eula", "datenschutz", "widerruf"] as const;
export type LegalKind = (typeof LEGAL_KINDS)[number];
