import type { Unzipped } from 'fflate';
import { answerJob } from '../../lib/async/worker-job';
import { docxToHtml } from './docx';

answerJob(async (entries: Unzipped) => ({ result: await docxToHtml(entries) }));
