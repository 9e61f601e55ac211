// Hand-made speech models of a few kilobytes under the ids and file names of the real ones, for the real runtime to run.
import http from 'node:http';
import type { AddressInfo } from 'node:net';

// Just enough of the ONNX file format (protocol buffers): a field is a number and either a whole number or bytes.
const varint = (n: number): number[] => (n < 128 ? [n] : [(n & 127) | 128, ...varint(n >>> 7)]);
/**
 * The low three bits of the tag are the wire type, 0 for a varint. `whole(1, 300)` gives 8, 172,
 * 2: the tag, then 300 in groups of seven bits, lowest first.
 */
const whole = (field: number, n: number) => Buffer.from([...varint(field << 3), ...varint(n)]);
/**
 * Wire type 2 puts the length before the body, so nested messages are built from the inside out.
 * `bytes(8, 'de')` gives 66, 2, 100, 101.
 */
function bytes(field: number, ...parts: (Uint8Array | string)[]) {
  const body = Buffer.concat(parts.map(part => Buffer.from(part)));
  return Buffer.concat([Buffer.from([...varint((field << 3) | 2), ...varint(body.length)]), body]);
}
/**
 * The numbers by which ONNX names its element types.
 */
const [FLOAT, INT64, BOOL] = [1, 7, 9];
/**
 * A tensor with its values as raw bytes. It takes the whole buffer behind `data`, so the view has
 * to fill that buffer, as the freshly made arrays of `floats` and `ints` do.
 */
const constant = (name: string, type: number, shape: number[], data: ArrayBufferView) =>
  bytes(5, ...shape.map(n => whole(1, n)), whole(2, type), bytes(8, name), bytes(9, new Uint8Array(data.buffer)));
/**
 * An empty shape makes a scalar and then needs exactly one value.
 */
const floats = (name: string, shape: number[], values: ArrayLike<number>) => constant(name, FLOAT, shape, Float32Array.from(values));
/**
 * The result is a list of one dimension even for a single number, which is the form in which
 * `Unsqueeze` and `ReduceSum` take their axes.
 */
const ints = (name: string, ...values: number[]) => constant(name, INT64, [values.length], BigInt64Array.from(values, BigInt));
/**
 * A number in the shape fixes that dimension; a text merely names it, and its size may differ from
 * run to run.
 */
const port = (field: number) => (name: string, type: number, shape: (number | string)[]) =>
  bytes(
    field,
    bytes(1, name),
    bytes(2, bytes(1, whole(1, type), bytes(2, ...shape.map(n => bytes(1, typeof n === 'string' ? bytes(2, n) : whole(1, n)))))),
  );
const [input, output] = [port(11), port(12)];
/**
 * A list and a single number go into different fields, and the last field says which of the two it
 * is. The numbers must not be negative: `varint` takes whatever is below 128 for a single byte.
 */
const attribute = ([name, value]: [string, number | number[]]) =>
  bytes(5, bytes(1, name), ...(Array.isArray(value) ? [...value.map(n => whole(8, n)), whole(20, 7)] : [whole(3, value), whole(20, 2)]));
/**
 * One node of the graph. Nodes are joined by name alone: `from` lists graph inputs, constants or
 * results of earlier steps, so the steps have to stand in the order in which they run.
 */
const step = (result: string, operation: string, from: string[], attributes: Record<string, number | number[]> = {}) =>
  bytes(1, ...from.map(name => bytes(1, name)), bytes(2, result), bytes(4, operation), ...Object.entries(attributes).map(attribute));
/**
 * The 13 is the version of the operator set. From that version on `Unsqueeze` and `ReduceSum` take
 * their axes as an input and not as an attribute, which is why the graphs below carry `last` and
 * `second` as constants.
 */
const onnx = (...graph: Uint8Array[]) => Buffer.concat([whole(1, 8), bytes(8, whole(2, 13)), bytes(7, bytes(2, 'tiny'), ...graph)]);
const special = (content: string, id: number) => ({
  id,
  content,
  special: true,
  normalized: false,
  single_word: false,
  lstrip: false,
  rstrip: false,
});

/** A voice that hums 160 samples for each token. Its tokenizer is built like the real one: what is no known letter vanishes. */
function voice() {
  // The place of a letter is its token id, so "_" is 0 and `<unk>`, added behind the 33 letters,
  // is 33. The hyphen has to stay last: in the character class built from this list it would
  // otherwise stand for a range.
  const letters = [...'_abcdefghijklmnopqrstuvwxyzäöüß -'];
  const vocab = Object.fromEntries([...letters, '<unk>'].map((letter, id) => [letter, id]));
  // The last replacement below puts "_" before each letter and at the end, but leaves an empty
  // text empty. "ja" becomes "_j_a_", five tokens, and the graph holds each level for 160 samples,
  // which makes 800.
  const replace = (Regex: string, content: string) => ({ type: 'Replace', pattern: { Regex }, content });
  // Runs before the "_" are put in, since blanks at the ends would otherwise become tokens of
  // their own.
  const strip = { type: 'Strip', strip_left: true, strip_right: true };
  return {
    'config.json': { model_type: 'vits', architectures: ['VitsModel'], sampling_rate: 16000 },
    'tokenizer_config.json': { tokenizer_class: 'VitsTokenizer', pad_token: '_', unk_token: '<unk>', model_max_length: 1e9 },
    'tokenizer.json': {
      added_tokens: [special('<unk>', letters.length)],
      normalizer: {
        type: 'Sequence',
        normalizers: [{ type: 'Lowercase' }, replace(`[^${letters.join('')}]`, ''), strip, replace('(?=.)|(?<!^)$', '_')],
      },
      pre_tokenizer: { type: 'Split', pattern: { Regex: '' }, behavior: 'Isolated', invert: false },
      post_processor: null,
      decoder: null,
      model: { vocab },
    },
    'onnx/model.onnx': onnx(
      input('input_ids', INT64, ['batch', 'tokens']),
      input('attention_mask', INT64, ['batch', 'tokens']),
      output('waveform', FLOAT, ['batch', 'samples']),
      floats('scale', [], [0.01]),
      ints('last', 2),
      ints('times', 1, 1, 160),
      ints('flat', 1, -1),
      step('numbers', 'Cast', ['input_ids'], { to: FLOAT }),
      step('levels', 'Mul', ['numbers', 'scale']),
      step('column', 'Unsqueeze', ['levels', 'last']),
      step('held', 'Tile', ['column', 'times']),
      step('waveform', 'Reshape', ['held', 'flat']),
    ),
  };
}

/** A listener that hears `sentence` in any sound, and "Hello." when it was not told that the sound is German. */
function listener(sentence: string) {
  // The byte-level alphabet writes bytes that have no visible character as letters from 256
  // upwards, and the decoder turns them back. A blank, 32, becomes 288; the two bytes of "ü", 195
  // and 188, stay as they are.
  const spell = (byte: number) =>
    String.fromCharCode(byte <= 32 ? byte + 256 : byte >= 127 && byte <= 160 ? byte + 162 : byte === 173 ? 323 : byte);
  // Each whole sentence is one token, with the ids 0 and 1, so a single step of the decoder says
  // it.
  const words = [sentence, 'Hello.'].map(text => [...Buffer.from(` ${text}`)].map(spell).join('')); // the real one begins with a blank, too
  const marks = ['endoftext', 'startoftranscript', 'en', 'de', 'translate', 'transcribe', 'notimestamps'].map(name => `<|${name}|>`);
  // The marks follow the two sentences: `endoftext` is 2, `de` is 5. A name that is not in `marks`
  // would give 1, the id of "Hello.", without an error.
  const id = (name: string) => words.length + marks.indexOf(`<|${name}|>`);
  const size = words.length + marks.length;
  // Each token of the input votes for the next one. The first input holds the language, every later one only the last word.
  const votes = new Float32Array(size * size);
  // The row is the token read, the column the token voted for; with nine tokens the vote of `de`
  // for the sentence lies at 5 * 9 + 0 = 45. The graph adds up the rows of its input, so a start
  // with `de` yields token 0, and token 0 alone then yields the end.
  for (const [from, to] of [
    [id('de'), 0],
    [id('en'), 1],
    [0, id('endoftext')],
    [1, id('endoftext')],
  ] as const)
    votes[from * size + to] = 10;
  // The runtime expects a cache under these names. No step reads the past values, and the present
  // ones are just the encoder's states with one more dimension for the single attention head.
  const memories = ['decoder.key', 'decoder.value', 'encoder.key', 'encoder.value'];
  const ends = { decoder_start_token_id: id('startoftranscript'), eos_token_id: id('endoftext'), pad_token_id: id('endoftext') };
  const byteLevel = { type: 'ByteLevel', add_prefix_space: false, trim_offsets: true, use_regex: true };
  return {
    'config.json': {
      model_type: 'whisper',
      architectures: ['WhisperForConditionalGeneration'],
      is_encoder_decoder: true,
      vocab_size: size,
      ...ends,
      d_model: 80,
      encoder_layers: 1,
      decoder_layers: 1,
      encoder_attention_heads: 1,
      decoder_attention_heads: 1,
      max_source_positions: 1500,
    },
    'generation_config.json': {
      ...ends,
      is_multilingual: true,
      max_length: 448,
      no_timestamps_token_id: id('notimestamps'),
      lang_to_id: { '<|en|>': id('en'), '<|de|>': id('de') },
      task_to_id: { transcribe: id('transcribe'), translate: id('translate') },
    },
    'preprocessor_config.json': {
      feature_extractor_type: 'WhisperFeatureExtractor',
      processor_class: 'WhisperProcessor',
      feature_size: 80,
      sampling_rate: 16000,
      hop_length: 160,
      chunk_length: 30,
      n_fft: 400,
      n_samples: 480000,
      nb_max_frames: 3000,
    },
    'tokenizer_config.json': { tokenizer_class: 'WhisperTokenizer', eos_token: marks[0], unk_token: marks[0], model_max_length: 1024 },
    'tokenizer.json': {
      added_tokens: marks.map((mark, index) => special(mark, words.length + index)),
      normalizer: null,
      pre_tokenizer: byteLevel,
      post_processor: null,
      decoder: byteLevel,
      model: { type: 'BPE', vocab: Object.fromEntries(words.map((word, index) => [word, index])), merges: [] },
    },
    'onnx/encoder_model_quantized.onnx': onnx(
      input('input_features', FLOAT, ['batch', 80, 'frames']),
      output('last_hidden_state', FLOAT, ['batch', 'frames', 80]),
      step('last_hidden_state', 'Transpose', ['input_features'], { perm: [0, 2, 1] }),
    ),
    'onnx/decoder_model_merged_quantized.onnx': onnx(
      input('input_ids', INT64, ['batch', 'tokens']),
      input('encoder_hidden_states', FLOAT, ['batch', 'frames', 80]),
      input('use_cache_branch', BOOL, [1]),
      ...memories.map(name => input(`past_key_values.0.${name}`, FLOAT, ['batch', 1, `past.${name}`, 80])),
      output('logits', FLOAT, ['batch', 1, size]),
      ...memories.map(name => output(`present.0.${name}`, FLOAT, ['batch', 1, 'frames', 80])),
      floats('votes', [size, size], votes),
      ints('second', 1),
      step('each', 'Gather', ['votes', 'input_ids'], { axis: 0 }),
      step('logits', 'ReduceSum', ['each', 'second']),
      ...memories.map(name => step(`present.0.${name}`, 'Unsqueeze', ['encoder_hidden_states', 'second'])),
    ),
  };
}

/** Offers the models on loopback as the hub does; the listeners hear `sentence`. While `reachable` is false it drops every connection. */
export async function startHub(sentence: string) {
  const models = { 'Xenova/mms-tts-deu': voice(), 'Xenova/whisper-base': listener(sentence), 'Xenova/whisper-small': listener(sentence) };
  const files = new Map<string, Buffer | string>();
  // Everything is turned into its final bytes or text before the server starts. A key looks like
  // `/Xenova/whisper-base/resolve/main/config.json`.
  for (const [id, contents] of Object.entries(models))
    for (const [name, content] of Object.entries(contents))
      files.set(`/${id}/resolve/main/${name}`, Buffer.isBuffer(content) ? content : JSON.stringify(content));

  // The handler uses `hub`, which is defined further down. That works because nobody knows the
  // port before the function returns.
  const server = http.createServer((request, response) => {
    // Read anew for each request, so a test can switch the hub off and on through the returned
    // object. The client then sees a broken connection, not an HTTP status.
    if (!hub.reachable) return request.socket.destroy();
    // The whole request target is compared, so a path with a query string is not found either.
    response.statusCode = files.has(request.url!) ? 200 : 404;
    response.end(files.get(request.url!));
  });
  // Port 0 lets the system pick a free one. It is known only after listening has begun, so the
  // address below must not be read earlier.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  const hub = {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    reachable: true,
    // `close` alone waits for connections that are kept alive; ending them lets the promise
    // resolve.
    close: () => new Promise(resolve => server.close(resolve).closeAllConnections()),
  };
  return hub;
}
