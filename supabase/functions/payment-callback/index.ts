/*
 * Answers the gateway's payment callbacks, with settings from the hosted environment.
 */
import { hostedEnvironment } from '../_shared/hosted.ts'
import { createHandler } from './handler.ts'

Deno.serve(createHandler(hostedEnvironment()))
