/** The window comes by itself, so nothing in it has the focus that a key meant for another place could press. */
export const REVIEW_WINDOW = { autoFocus: 'dialog', width: '560px' } as const;
