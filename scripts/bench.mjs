import '../platform/paxlin/build.mjs';
await import('../e2e/bench/bench.mjs');
