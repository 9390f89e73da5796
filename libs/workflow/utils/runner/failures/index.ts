export * from './api-error-text';
export { cloudFailure, cloudFailureKind, isRateLimited, RATE_LIMIT_MESSAGE } from './cloud-failure';
export type { FailedAnswer } from './cloud-failure';
export * from './step-failure';
