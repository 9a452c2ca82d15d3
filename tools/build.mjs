// Builds what runs: the engine with its development stand-ins, and the two browser applications.
import './build-engine.mjs';
import './build-web.mjs';
