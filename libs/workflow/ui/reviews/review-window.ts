/** The window opens without being asked for, so no button gets the focus: a key meant for the page could press it. */
export const REVIEW_WINDOW = { autoFocus: 'dialog', width: '560px' } as const;
