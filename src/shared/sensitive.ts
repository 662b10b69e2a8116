/** What automatic blurring looks for, in the order the settings list it. */
export const SENSITIVE_KINDS = ['email', 'phone', 'card', 'ssn', 'secret', 'ip'] as const;
export type SensitiveKind = (typeof SENSITIVE_KINDS)[number];
