import { expectTypeOf, it } from 'vitest';
import type * as engine from '../../host/local-engine/paxlin';
import type * as library from '../../platform/paxlin/src/surface';

// It is the type check that fails here: the engine's worker loads the library at run time and has its own types of it.
it('the PDF library offers what the local engine calls', () => {
  expectTypeOf<library.PaxlinEngineInstance>().toExtend<engine.PaxlinEngineInstance>();
  expectTypeOf<library.SdkCustomContent>().toExtend<engine.SdkCustomContent>();
});
