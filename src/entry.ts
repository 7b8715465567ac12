// In a browser the layouts are fetched after the router has begun to listen, and Back must be heard before it.
import '@/services/platform/device/back'
import '@/services/platform/device/screen-files'
import 'expo-router/entry'
