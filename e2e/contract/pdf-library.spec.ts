import { expectTypeOf, it } from 'vitest';
import type * as engine from '../../host/local-engine/paxlin';
import type * as library from '../../platform/paxlin/src/surface';

// This test fails in the type check: the engine's worker loads the library at run time, with its own type declarations.
it('the PDF library offers what the local engine calls', () => {
  expectTypeOf<library.PaxlinEngineInstance>().toExtend<engine.PaxlinEngineInstance>();
  expectTypeOf<library.SdkCustomContent>().toExtend<engine.SdkCustomContent>();
});
