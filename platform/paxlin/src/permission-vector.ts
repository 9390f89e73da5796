/*
 * Collects permissions in the order in which they are pushed, duplicates included; reading past
 * the end gives undefined, and `delete` empties the list.
 */
import type { SdkEnumValue, SdkPermissionVector } from './surface';

export class PermissionVector implements SdkPermissionVector {
  #permissions: SdkEnumValue[] = [];

  push_back(permission: SdkEnumValue): void {
    this.#permissions.push(permission);
  }

  size(): number {
    return this.#permissions.length;
  }

  get(index: number): SdkEnumValue | undefined {
    return this.#permissions[index];
  }

  delete(): void {
    this.#permissions = [];
  }
}
