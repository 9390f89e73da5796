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
  /** Errors in what the person has typed, which can't be stored as it is. */
  readonly liveErrors = signal(NONE);
  /** Missing input that can't be recognized in the stored value. */
  readonly requiredErrors = signal(NONE);
  /** Whether Save has been pressed. */
  readonly showRequired = signal(false);
  /** Counts the steps that the window was given; each new one makes the fields drop text that is only half typed. */
  readonly seed = signal(0);

  readonly columns = computed(() => this.dataPreview()?.columns ?? []);
  readonly dataFileName = computed(() => this.dataPreview()?.fileName ?? '');
  readonly hasLiveError = computed(() => this.liveErrors().size > 0);
  /** Errors that appear only after Save was pressed, and prevent saving. */
  readonly missing = computed<Messages>(() => {
    const block = this.block();
    // A value that the person hasn't changed may not be stored, and then has its default.
    const stored = block ? stepFieldErrors(block, { ...buildDefaultParams(block), ...this.values() }) : NONE;
    return new Map([...stored, ...this.requiredErrors()]);
  });

  /** Lets the person choose a file for this parameter; the host then sets its path as the value. */
  onBrowse: (parameterName: string) => void = () => undefined;

  /** Begins a new draft with the values of a step. */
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

  /** The error to show under the field with this key; "" if there is none. */
  errorFor(key: string): string {
    return this.liveErrors().get(key) ?? (this.showRequired() ? this.missing().get(key) : undefined) ?? '';
  }

  /** Removes the errors of all rows whose keys start with `prefix`. */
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
