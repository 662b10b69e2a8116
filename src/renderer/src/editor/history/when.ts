const FORMAT = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' });

/** A version's time in the system's locale; "" for an unreadable one. */
export const when = (iso: string) => (Number.isNaN(Date.parse(iso)) ? '' : FORMAT.format(new Date(iso)));
