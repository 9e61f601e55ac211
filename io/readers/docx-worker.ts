import { answerJob } from '../../lib/async/worker-job';
import { docxToHtml } from './docx-to-html';

answerJob(async (bytes: ArrayBuffer, step) => ({ result: await docxToHtml(bytes, step) }));
