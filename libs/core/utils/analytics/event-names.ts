/**
 * Every event that either process may raise; the host keeps the same list in the same order. A name never holds an
 * outcome: that travels as the event's status.
 */
export const AnalyticsEventName = {
  ApplicationLaunched: 'ApplicationLaunched',
  ApplicationQuit: 'ApplicationQuit',
  RendererCrashed: 'RendererCrashed',
  MainProcessErrored: 'MainProcessErrored',
  RendererErrored: 'RendererErrored',
  Onboarding: 'Onboarding',
  SignIn: 'SignIn',
  SessionExpired: 'SessionExpired',
  SignedOut: 'SignedOut',
  ReauthPromptShown: 'ReauthPromptShown',
  ReauthPromptClicked: 'ReauthPromptClicked',
  WorkflowCreated: 'WorkflowCreated',
  WorkflowOpened: 'WorkflowOpened',
  WorkflowStepAdded: 'WorkflowStepAdded',
  WorkflowFirstStepAdded: 'WorkflowFirstStepAdded',
  WorkflowStructureSaved: 'WorkflowStructureSaved',
  BuilderEmptyCtaClicked: 'BuilderEmptyCtaClicked',
  SourceFolderChanged: 'SourceFolderChanged',
  DestinationFolderChanged: 'DestinationFolderChanged',
  TemplateSelected: 'TemplateSelected',
  StepParameterChanged: 'StepParameterChanged',
  Run: 'Run',
  RunBlocked: 'RunBlocked',
  RunStep: 'RunStep',
  RunLocalFallbackToCloud: 'RunLocalFallbackToCloud',
  RunStopped: 'RunStopped',
  RunReview: 'RunReview',
  WatchToggled: 'WatchToggled',
  WatchTriggered: 'WatchTriggered',
  SettingChanged: 'SettingChanged',
  SettingsResetToDefaults: 'SettingsResetToDefaults',
  AssistantMessageSent: 'AssistantMessageSent',
  AssistantSuggestionClicked: 'AssistantSuggestionClicked',
  AssistantResponseCompleted: 'AssistantResponseCompleted',
  AssistantLoopExhausted: 'AssistantLoopExhausted',
  AssistantToolInvoked: 'AssistantToolInvoked',
  AssistantStopped: 'AssistantStopped',
  AssistantErrored: 'AssistantErrored',
  AssistantConversationStarted: 'AssistantConversationStarted',
  ToastShown: 'ToastShown',
  ToastActionClicked: 'ToastActionClicked',
  ErrorStateShown: 'ErrorStateShown',
  ApiCallFailed: 'ApiCallFailed',
  LocalEngineUnavailable: 'LocalEngineUnavailable',
} as const;
/**
 * The union of the values above, under the same name as the object: types and values have separate
 * namespaces in TypeScript, so one import serves both. It is derived from the object, so a new
 * entry joins the union by itself. This rests on `as const`: without it each value would widen to
 * `string`, and the type would accept any text. As it stands, "ToastShown" fits and "ToastShow"
 * does not compile. Callers pass the value, not the key, to `track`, so changing a value changes
 * the name that is sent, while renaming a key alone affects only the code that uses it.
 */
export type AnalyticsEventName = (typeof AnalyticsEventName)[keyof typeof AnalyticsEventName];

/** The outcome of an event that has one. */
export type AnalyticsEventStatus = 'requested' | 'succeeded' | 'failed' | 'cancelled';
