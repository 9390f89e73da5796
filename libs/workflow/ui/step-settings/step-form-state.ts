import { Injectable, computed, signal } from '@angular/core';
import type { ApiBlock, ParameterValues } from '@orvend/core-utils';
import type { DataSourcePreview } from '@orvend/workflow-utils';
import { buildDefaultParams, stepFieldErrors } from '@orvend/workflow-utils';
import type { SettingsOption } from './parameter-values';
import { parameterOptions } from './parameter-values';

type Messages = ReadonlyMap<string, string>;

const NONE: Messages = new Map();

/**
 * The draft of one settings window, shared by all of its fields. An error's key is the parameter's name; rows within
 * one parameter add ":" and their index.
 */
@Injectable()
export class StepFormState {
  readonly values = signal<ParameterValues>({});
  readonly block = signal<ApiBlock | undefined>(undefined);
  readonly dataPreview = signal<DataSourcePreview | undefined>(undefined);
  /** The chosen watermark as a data URL. */
  readonly imagePreview = signal<string | undefined>(undefined);
  /** What a field holds can't be stored. */
  readonly liveErrors = signal(NONE);
  /** What is missing though the stored value can't show it. */
  readonly requiredErrors = signal(NONE);
  /** Whether Save has been pressed. */
  readonly showRequired = signal(false);
  /** Moves with every step that the window is given; fields then forget what was half typed. */
  readonly seed = signal(0);

  readonly columns = computed(() => this.dataPreview()?.columns ?? []);
  readonly dataFileName = computed(() => this.dataPreview()?.fileName ?? '');
  readonly hasLiveError = computed(() => this.liveErrors().size > 0);
  /** Everything that Save waits for. */
  readonly missing = computed<Messages>(() => {
    const block = this.block();
    // A value that nobody touched still holds its default.
    const stored = block ? stepFieldErrors(block, { ...buildDefaultParams(block), ...this.values() }) : NONE;
    return new Map([...stored, ...this.requiredErrors()]);
  });

  /** Asks for a file for that parameter; its path comes back through the window. */
  onBrowse: (parameterName: string) => void = () => undefined;

  /** Starts over with another step. */
  start(block: ApiBlock, values: ParameterValues): void {
    this.values.set({ ...values });
    this.block.set(block);
    this.liveErrors.set(NONE);
    this.requiredErrors.set(NONE);
    this.showRequired.set(false);
    this.seed.update((seed) => seed + 1);
  }

  value(name: string): string {
    return this.values()[name] ?? '';
  }

  set(name: string, value: string): void {
    this.values.update((values) => ({ ...values, [name]: value }));
  }

  setLiveError(key: string, message?: string): void {
    this.liveErrors.update((errors) => withMessage(errors, key, message));
  }

  setRequiredError(key: string, message?: string): void {
    this.requiredErrors.update((errors) => withMessage(errors, key, message));
  }

  /** What to show under that field. */
  errorFor(key: string): string {
    return this.liveErrors().get(key) ?? (this.showRequired() ? this.missing().get(key) : undefined) ?? '';
  }

  /** For a row that leaves the screen, and takes its errors with it. */
  clearErrors(prefix: string): void {
    for (const errors of [this.liveErrors, this.requiredErrors]) {
      errors.update((messages) => {
        const others = [...messages].filter(([key]) => !key.startsWith(prefix));
        return others.length === messages.size ? messages : new Map(others);
      });
    }
  }

  optionsOf(name: string): readonly SettingsOption[] {
    const parameter = this.block()?.parameters.find((candidate) => candidate.name === name);
    return parameter ? parameterOptions(parameter) : [];
  }
}

/** The very same map where nothing changes, so that nothing is drawn again. */
function withMessage(messages: Messages, key: string, message = ''): Messages {
  if ((messages.get(key) ?? '') === message) return messages;
  const others = [...messages].filter(([other]) => other !== key);
  return new Map(message ? [...others, [key, message]] : others);
}
